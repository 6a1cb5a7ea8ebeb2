/*
 * Holds the Korean texts of the sheets module, registered under "ko" in index.ts and read by key
 * through sheetsText.
 */
import type { en } from "./en.ts";

/**
 * The type enforces the keys, not the slots: {provider}, {path}, {count} and {name} must stay as
 * written. Particles follow a slot directly, as in "{provider}의", so a space there would be wrong.
 * The counter 개 suits any number. errDiskChanged repeats the command of menuSaveAs.
 */
export const ko: typeof en = {
  filterSpreadsheets: "스프레드시트",
  filterXlsx: "Excel 통합 문서",
  filterXlsm: "Excel 매크로 사용 통합 문서",
  errNotLoggedIn:
    "Dunmo에 로그인되어 있지 않습니다. 아래의 “Dunmo에 로그인”을 눌러 로그인한 후 다시 시도하세요",
  errNoApiKey: "{provider}의 API 키가 설정되지 않았습니다",
  errNoModel: "모델 이름이 설정되지 않았습니다",
  errImgAbsPath: "이미지 경로는 절대 경로여야 합니다.",
  errImgNotFound: "이미지 파일을 찾을 수 없습니다: {path}",
  errImgTooLarge20: "이미지가 20MB를 초과하여 삽입할 수 없습니다.",
  errImgBadType: "이 파일은 PNG/JPEG/GIF 이미지가 아닙니다.",
  errDiskChanged: "통합 문서를 연 후 디스크에서 변경되었습니다. 다른 이름으로 저장을 사용하세요.",
  autosaveFoundBody:
    "지난 세션에 저장하지 않은 변경 내용이 있습니다. 자동 저장된 버전을 복원할까요? 복원 후 저장하면 원본 파일을 덮어씁니다.",
  menuFile: "파일",
  menuOpenWorkbook: "통합 문서 열기…",
  menuSaveAs: "다른 이름으로 저장…",
  menuExportPdf: "PDF 내보내기…",
  menuClose: "닫기",
  menuQuit: "종료",
  menuEdit: "편집",
  menuUndo: "실행 취소",
  menuRedo: "다시 실행",
  closeUnsavedMsg: "저장하지 않은 변경 내용 {count}개",
  closeUnsavedDetail: "저장하지 않고 닫으면 변경 내용이 사라집니다.",
  csvSaveAsNotice:
    "CSV 파일은 서식을 유지할 수 없습니다. .xlsx로 저장하면 모든 변경 내용이 유지됩니다.",
  menuExportCsv: "CSV 내보내기…",
  filterCsv: "CSV(쉼표로 분리)",
  csvFormulaLossMsg: "이 시트에는 CSV에서 유지할 수 없는 수식이 있습니다.",
  csvFormulaLossDetail: "CSV는 값만 유지합니다. 수식은 현재 결과로 바뀌고 서식은 사라집니다.",
  csvKeepXlsxBtn: ".xlsx로 저장",
  csvContinueBtn: "CSV로 계속",
  csvActiveSheetOnlyNotice:
    "CSV 파일에는 시트를 하나만 담을 수 있습니다. 활성 시트 “{name}”만 내보냅니다.",
  csvKeepFormatMsg: "계속 CSV 형식으로 저장할까요?",
  csvKeepFormatDetail:
    "CSV는 시트 하나의 값만 유지합니다. 수식, 서식 및 다른 시트는 .csv 파일에 저장되지 않습니다.",
};
