/*
 * Holds the Hindi texts of the sheets module, registered under "hi" in index.ts and looked up by
 * sheetsText. The English table is imported for its type, which fixes the set of keys.
 */
import type { en } from "./en.ts";

/**
 * Keys left out are compile errors, but the slots {provider}, {path}, {count} and {name} are plain
 * text to the compiler and stay in Latin letters amid the Devanagari. Word order differs from
 * English, so a slot may open the sentence, as in errNoApiKey. closeUnsavedMsg needs no plural
 * ending, as "बदलाव" fits one and many here. errDiskChanged quotes the label of menuSaveAs, so the
 * two have to match.
 */
export const hi: typeof en = {
  filterSpreadsheets: "स्प्रेडशीट",
  filterXlsx: "Excel कार्यपुस्तिकाएँ",
  filterXlsm: "Excel मैक्रो-सक्षम कार्यपुस्तिकाएँ",
  errNotLoggedIn:
    "आपने Dunmo में साइन इन नहीं किया है: नीचे “Dunmo में साइन इन करें” पर क्लिक करें, साइन इन करें, फिर दोबारा कोशिश करें",
  errNoApiKey: "{provider} के लिए कोई API कुंजी सेट नहीं है",
  errNoModel: "मॉडल का कोई नाम सेट नहीं है",
  errImgAbsPath: "छवि का पथ पूर्ण होना चाहिए।",
  errImgNotFound: "छवि फ़ाइल नहीं मिली: {path}",
  errImgTooLarge20: "छवि 20MB से बड़ी है और डाली नहीं जा सकती।",
  errImgBadType: "यह फ़ाइल PNG/JPEG/GIF छवि नहीं है।",
  errDiskChanged: "खोले जाने के बाद कार्यपुस्तिका डिस्क पर बदल गई है — “इस रूप में सहेजें” का उपयोग करें।",
  autosaveFoundBody:
    "आपके पिछले सत्र के कुछ बदलाव सहेजे नहीं गए हैं। अपने आप सहेजा गया संस्करण पुनर्स्थापित करें? इसके बाद सहेजने पर मूल फ़ाइल अधिलेखित हो जाएगी।",
  menuFile: "फ़ाइल",
  menuOpenWorkbook: "कार्यपुस्तिका खोलें…",
  menuSaveAs: "इस रूप में सहेजें…",
  menuExportPdf: "PDF निर्यात करें…",
  menuClose: "बंद करें",
  menuQuit: "बाहर निकलें",
  menuEdit: "संपादन",
  menuUndo: "पूर्ववत करें",
  menuRedo: "फिर से करें",
  closeUnsavedMsg: "{count} बदलाव सहेजे नहीं गए",
  closeUnsavedDetail: "बिना सहेजे बंद करने पर आपके बदलाव खो जाएँगे।",
  csvSaveAsNotice: "CSV फ़ाइलें स्वरूपण नहीं रख सकतीं — .xlsx के रूप में सहेजने पर आपके सभी बदलाव बने रहते हैं।",
  menuExportCsv: "CSV निर्यात करें…",
  filterCsv: "CSV (अल्पविराम से अलग)",
  csvFormulaLossMsg: "इस शीट में ऐसे सूत्र हैं जिन्हें CSV नहीं रख सकता।",
  csvFormulaLossDetail:
    "CSV केवल मान रखता है — सूत्रों की जगह उनके मौजूदा परिणाम आ जाते हैं और स्वरूपण खो जाता है।",
  csvKeepXlsxBtn: ".xlsx के रूप में सहेजें",
  csvContinueBtn: "CSV में जारी रखें",
  csvActiveSheetOnlyNotice: "CSV फ़ाइल में एक ही शीट होती है — केवल सक्रिय शीट “{name}” निर्यात होगी।",
  csvKeepFormatMsg: "CSV प्रारूप में ही सहेजते रहें?",
  csvKeepFormatDetail:
    "CSV केवल एक शीट के मान रखता है — सूत्र, स्वरूपण और अन्य शीटें .csv फ़ाइल में नहीं सहेजी जातीं।",
};
