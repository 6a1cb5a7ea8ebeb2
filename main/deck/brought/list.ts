/** What may come into a deck from somebody else in its room. All else is left out. */
import { isWebAddress } from "../../common/allowed-url.ts";

/**
 * Splits on any run of whitespace, so a list may wrap over several lines. It must not start or end
 * with whitespace, because split would then give an empty string that becomes a member. For KINDS
 * that would matter: kindOf answers with the empty string for a type it doesn't know, and
 * mayLeadTo would then accept every such type. Lookups are case-sensitive.
 */
const words = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/));

/**
 * Stem without a closing slash, since every use adds its own. It serves twice: in the keys of
 * PREFIXES, which must equal a namespace exactly, and in the source of RELATIONSHIP. A change here
 * therefore alters both which elements get a prefix and which relationships are recognised.
 */
const open = "http://schemas.openxmlformats.org";
/**
 * The strict form of the format names the same vocabulary by other addresses, without a year.
 * PREFIXES gives both forms the same prefix, so a slide of either kind is "p:sld" and NAMES and
 * CONTENTS need one entry for it.
 */
const strict = "http://purl.oclc.org/ooxml";
/**
 * Here a year comes after the stem, in PREFIXES behind a further word and in RELATIONSHIP
 * directly. The prefixes of this group have no entry in NAMES, so heldElement doesn't drop their
 * elements for an unlisted name; its tests for links and the orders in CONTENTS still apply.
 */
const extensions = "http://schemas.microsoft.com/office";

/** By namespace, the prefix that it has here. */
export const PREFIXES: ReadonlyMap<string, string> = new Map([
  ["", ""],
  [`${open}/presentationml/2006/main`, "p"],
  [`${open}/drawingml/2006/main`, "a"],
  [`${open}/officeDocument/2006/relationships`, "r"],
  [`${open}/drawingml/2006/chart`, "c"],
  [`${open}/drawingml/2006/chartDrawing`, "cdr"],
  [`${open}/drawingml/2006/diagram`, "dgm"],
  [`${open}/markup-compatibility/2006`, "mc"],
  [`${open}/officeDocument/2006/math`, "m"],
  [`${strict}/presentationml/main`, "p"],
  [`${strict}/drawingml/main`, "a"],
  [`${strict}/officeDocument/relationships`, "r"],
  [`${strict}/drawingml/chart`, "c"],
  [`${strict}/drawingml/diagram`, "dgm"],
  [`${strict}/officeDocument/math`, "m"],
  [`${extensions}/powerpoint/2010/main`, "p14"],
  [`${extensions}/powerpoint/2012/main`, "p15"],
  [`${extensions}/powerpoint/2015/09/main`, "p159"],
  [`${extensions}/drawing/2008/diagram`, "dsp"],
  [`${extensions}/drawing/2010/main`, "a14"],
  [`${extensions}/drawing/2014/main`, "a16"],
  [`${extensions}/drawing/2007/8/2/chart`, "c14"],
  [`${extensions}/drawing/2012/chart`, "c15"],
  [`${extensions}/drawing/2014/chart`, "c16"],
  [`${extensions}/drawing/2017/03/chart`, "c16r3"],
  [`${extensions}/drawing/2012/chartStyle`, "cs"],
  [`${extensions}/mac/drawingml/2011/main`, "ma14"],
  [`${extensions}/thememl/2012/main`, "thm15"],
  ["urn:schemas-microsoft-com:vml", "v"],
  ["urn:schemas-microsoft-com:office:office", "o"],
]);

/** The elements of these two, without which no program draws a slide. The others stand in parts or extensions. */
export const NAMES: Readonly<Record<string, ReadonlySet<string>>> = {
  p: words(
    `anim animClr animEffect animMotion animRot animScale attrName attrNameLst audio bg bgPr bgRef bldAsOne bldDgm
    bldGraphic bldLst bldOleChart bldP bldSub blinds blipFill bodyStyle boolVal by cBhvr cMediaNode cNvCxnSpPr
    cNvGraphicFramePr cNvGrpSpPr cNvPicPr cNvPr cNvSpPr cSld cTn charRg checker childTnLst circle clrMap clrMapOvr
    clrVal cmd comb cond cover cut cxnSp diamond dissolve embed endCondLst endSnd endSync excl ext extLst fade fltVal
    from graphicEl graphicFrame grpSp grpSpPr hf hsl intVal iterate link newsflash nextCondLst nvCxnSpPr nvGraphicFramePr
    nvGrpSpPr nvPicPr nvPr nvSpPr oleChartEl oleObj otherStyle pRg par ph pic plus prevCondLst progress pull push rCtr
    random randomBar rgb rtn seq set sld sldLayout sldLayoutId sldLayoutIdLst sldMaster sldTgt snd sndAc sndTgt sp spPr
    spTgt spTree split stCondLst stSnd strVal strips style subSp subTnLst tav tavLst tgtEl timing titleStyle tmAbs tmPct
    tn tnLst to transition txBody txEl txStyles val video wedge wheel wipe xfrm zoom`,
  ),
  a: words(
    `accent1 accent2 accent3 accent4 accent5 accent6 ahLst ahPolar ahXY alpha alphaBiLevel alphaCeiling alphaFloor
    alphaInv alphaMod alphaModFix alphaOff alphaOutset alphaRepl anchor arcTo audioCd audioFile avLst backdrop bevel
    bevelB bevelT bgClr bgFillStyleLst biLevel bldChart bldDgm blend blip blipFill blue blueMod blueOff blur bodyPr
    bottom br buAutoNum buBlip buChar buClr buClrTx buFont buFontTx buNone buSzPct buSzPts buSzTx camera cell3D chExt
    chOff chart clrChange clrFrom clrMap clrRepl clrScheme clrTo cNvCxnSpPr cNvGraphicFramePr cNvGrpSpPr cNvPicPr cNvPr
    cNvSpPr close comp cont contourClr cs cubicBezTo custClr custClrLst custDash custGeom cxn cxnLst cxnSp cxnSpLocks
    defPPr defRPr dgm dk1 dk2 ds duotone ea effect effectDag effectLst effectRef effectStyle effectStyleLst end endCxn
    endParaRPr ext extLst extraClrScheme extraClrSchemeLst extrusionClr fgClr fill fillOverlay fillRect fillRef
    fillStyleLst fillToRect flatTx fld fmtScheme folHlink font fontRef fontScheme gamma gd gdLst glow gradFill graphic
    graphicData graphicFrame graphicFrameLocks gray grayscl green greenMod greenOff gridCol grpFill grpSp grpSpLocks
    grpSpPr gs gsLst headEnd header headers highlight hlink hlinkClick hlinkHover hlinkMouseOver hsl hslClr hue hueMod
    hueOff innerShdw inv invGamma latin left lightRig lin ln lnB lnBlToTr lnDef lnL lnR lnRef lnSpc lnStyleLst lnT
    lnTlToBr lnTo lstStyle lt1 lt2 lum lumMod lumOff lvl1pPr lvl2pPr lvl3pPr lvl4pPr lvl5pPr lvl6pPr lvl7pPr lvl8pPr
    lvl9pPr majorFont masterClrMapping minorFont miter moveTo noAutofit noFill norm normAutofit nvCxnSpPr
    nvGraphicFramePr nvGrpSpPr nvPicPr nvSpPr objectDefaults off outerShdw overrideClrMapping p pPr path pathLst pattFill
    pic picLocks pos prstClr prstDash prstGeom prstShdw prstTxWarp pt quadBezTo quickTimeFile r rPr rect red redMod
    redOff reflection relOff right rot round rtl sat satMod satOff scene3d schemeClr scrgbClr shade snd softEdge
    solidFill sp sp3d spAutoFit spDef spLocks spPr spcAft spcBef spcPct spcPts srcRect srgbClr st stCxn stretch style sx
    sym sysClr sysDash t tab tabLst tableStyle tableStyleId tailEnd tbl tblGrid tblPr tc tcPr theme themeElements
    themeOverride tile tileRect tint top tr txBody txDef txSp uFill uFillTx uLn uLnTx up useSpRect videoFile
    wavAudioFile xfrm`,
  ),
};

/**
 * One child of a slide's tree or of a group. The orders in CONTENTS are cut at spaces, and each
 * step with its sign becomes a group that ends in a space: "a:ln?" turns into "(?:a:ln )?". A
 * choice like this one must therefore hold no space. The result is tested against the names of the
 * children that are left, each followed by a space, such as "p:nvGrpSpPr p:grpSpPr p:sp p:pic ".
 */
const item = "(?:p:(?:sp|grpSp|graphicFrame|cxnSp|pic)|mc:AlternateContent)";
/**
 * At most one fill: "a:solidFill a:ln " fits p:spPr, while "a:noFill a:solidFill " doesn't. The
 * question mark has to stay the last character, because p:bgPr cuts it off with slice(0, -1) to
 * make the fill compulsory there.
 */
const fill = "(?:a:(?:no|solid|grad|blip|patt|grp)Fill)?";
/**
 * A list or a graph of effects, not both. It is kept apart from the fill because the two aren't
 * neighbours everywhere: in p:spPr the a:ln stands between them, in p:grpSpPr they follow one
 * another.
 */
const effect = "(?:a:effect(?:Lst|Dag))?";
/**
 * Without a sign, so exactly one colour is required wherever this stands alone. An a:gs with no
 * colour, or with two, is left out by heldTree. The entry for a:solidFill adds its own question
 * mark and so also takes an empty one.
 */
const colour = "(?:a:(?:scrgb|srgb|hsl|sys|scheme|prst)Clr)";
/**
 * Every step is optional, so an empty a:ln passes, but the order is fixed: "a:solidFill a:prstDash
 * a:round a:tailEnd " fits and "a:tailEnd a:headEnd " doesn't. A line that fails is dropped alone,
 * since the orders that hold a:ln or a cell's borders mark them as optional.
 */
const line = `${fill} (?:a:(?:prst|cust)Dash)? (?:a:(?:round|bevel|miter))? a:headEnd? a:tailEnd? a:extLst?`;
/**
 * The look of a run of words. Both links are optional, which lets heldElement take out a link that
 * may not act while the rest of the look still fits. Steps must be parted by exactly one space: a
 * second space or a line break would stay in the pattern and ask for the same in the joined names,
 * where it never occurs.
 */
const letters = `a:ln? ${fill} ${effect} a:highlight? (?:a:uLn(?:Tx)?)? (?:a:uFill(?:Tx)?)? a:latin? a:ea? a:cs? a:sym? a:hlinkClick? a:hlinkMouseOver? a:rtl? a:extLst?`;
/**
 * A bullet has four choices in a row: colour, size, font and kind, at most one of each. So
 * "a:lnSpc a:buFont a:buChar " fits and "a:buChar a:buFont " doesn't. Children are judged before
 * their parent, so an a:spcBef without a value is already gone when this order is tested. If a:pPr
 * itself fails, a:p keeps its words, because a:pPr is optional there.
 */
const paragraph =
  "a:lnSpc? a:spcBef? a:spcAft? (?:a:buClr(?:Tx)?)? (?:a:buSz(?:Tx|Pct|Pts))? (?:a:buFont(?:Tx)?)? (?:a:bu(?:None|AutoNum|Char|Blip))? a:tabLst? a:defRPr? a:extLst?";
/**
 * Tiled or stretched, not both. A missing a:blip is accepted, so p:blipFill can stay without it;
 * p:pic requires p:blipFill and would otherwise be left out whole.
 */
const picture = "a:blip? a:srcRect? (?:a:(?:tile|stretch))?";
/**
 * The last two steps belong to groups, so one order fits "a:off a:ext " and "a:off a:ext a:chOff
 * a:chExt ". Failing costs more in some places than in others: p:graphicFrame requires its p:xfrm
 * and goes with it, while p:spPr merely loses an a:xfrm. pictureOf relies on both names sharing
 * this order when it puts a frame's p:xfrm into a picture as a:xfrm.
 */
const place = "a:off? a:ext? a:chOff? a:chExt?";
/**
 * Gives several elements the same order, as entries to spread into CONTENTS: "a:xfrm p:xfrm"
 * yields two keys with one text, which is compiled later along with the others. Names are parted
 * by a single space. A name should occur once in the whole table, as a later entry silently
 * replaces an earlier one.
 */
const each = (names: string, order: string) =>
  Object.fromEntries(names.split(" ").map(name => [name, order]));

/** What stands in elements that no program reads in another form. A word with a sign may lack, or come again. */
export const CONTENTS: ReadonlyMap<string, RegExp> = new Map(
  Object.entries({
    "p:sld": "p:cSld p:clrMapOvr? (?:p:transition|mc:AlternateContent)* p:timing? p:extLst?",
    "p:cSld": "p:bg? p:spTree p:extLst?",
    "p:spTree": `p:nvGrpSpPr p:grpSpPr ${item}* p:extLst?`,
    "p:grpSp": `p:nvGrpSpPr p:grpSpPr ${item}* p:extLst?`,
    "p:sp": "p:nvSpPr p:spPr p:style? p:txBody? p:extLst?",
    "p:cxnSp": "p:nvCxnSpPr p:spPr p:style? p:extLst?",
    "p:pic": "p:nvPicPr p:blipFill p:spPr p:style? p:extLst?",
    "p:graphicFrame": "p:nvGraphicFramePr p:xfrm a:graphic p:extLst?",
    "p:nvSpPr": "p:cNvPr p:cNvSpPr p:nvPr",
    "p:nvCxnSpPr": "p:cNvPr p:cNvCxnSpPr p:nvPr",
    "p:nvPicPr": "p:cNvPr p:cNvPicPr p:nvPr",
    "p:nvGrpSpPr": "p:cNvPr? p:cNvGrpSpPr? p:nvPr?",
    "p:nvGraphicFramePr": "p:cNvPr p:cNvGraphicFramePr p:nvPr",
    "p:txBody": "a:bodyPr a:lstStyle? a:p+",
    "a:txBody": "a:bodyPr a:lstStyle? a:p+",
    "a:p": "a:pPr? (?:a:(?:r|br|fld)|a14:m|mc:AlternateContent)* a:endParaRPr?",
    "a:r": "a:rPr? a:t",
    "a:fld": "a:rPr? a:pPr? a:t?",
    "a:graphic": "a:graphicData",
    "a:tbl": "a:tblPr? a:tblGrid a:tr*",
    "a:tr": "a:tc* a:extLst?",
    "a:tc": "a:txBody? a:tcPr? a:extLst?",
    "a:tblPr": `${fill} ${effect} (?:a:tableStyle(?:Id)?)? a:extLst?`,
    "a:tcPr": `a:lnL? a:lnR? a:lnT? a:lnB? a:lnTlToBr? a:lnBlToTr? a:cell3D? ${fill} a:headers? a:extLst?`,
    "a:bodyPr":
      "a:prstTxWarp? (?:a:(?:no|norm|sp)Auto[fF]it)? a:scene3d? (?:a:(?:sp3d|flatTx))? a:extLst?",
    "p:spPr": `a:xfrm? (?:a:(?:cust|prst)Geom)? ${fill} a:ln? ${effect} a:scene3d? a:sp3d? a:extLst?`,
    "p:grpSpPr": `a:xfrm? ${fill} ${effect} a:scene3d? a:extLst?`,
    "p:style": "a:lnRef a:fillRef a:effectRef a:fontRef",
    "p:cNvPr": "a:hlinkClick? a:hlinkHover? a:extLst?",
    "p:nvPr":
      "p:ph? (?:a:(?:audioCd|wavAudioFile|audioFile|videoFile|quickTimeFile))? p:custDataLst? p:extLst?",
    "p:cNvSpPr": "a:spLocks? a:extLst?",
    "p:cNvPicPr": "a:picLocks? a:extLst?",
    "p:cNvCxnSpPr": "a:cxnSpLocks? a:stCxn? a:endCxn? a:extLst?",
    "p:clrMapOvr": "(?:a:(?:master|override)ClrMapping)",
    "p:bgPr": `${fill.slice(0, -1)} ${effect} a:extLst?`,
    "a:solidFill": `${colour}?`,
    "a:gradFill": "a:gsLst? (?:a:(?:lin|path))? a:tileRect?",
    ...each("a:gs a:outerShdw a:innerShdw a:glow a:highlight a:buClr a:fgClr a:bgClr", colour),
    ...each("a:lnSpc a:spcBef a:spcAft", "(?:a:spcP(?:ct|ts))"),
    "a:prstGeom": "a:avLst?",
    ...each("a:ln a:lnL a:lnR a:lnT a:lnB a:lnTlToBr a:lnBlToTr a:uLn", line),
    ...each("a:rPr a:endParaRPr a:defRPr", letters),
    ...each("a:pPr a:defPPr", paragraph),
    ...each("a:blipFill p:blipFill", picture),
    ...each("a:xfrm p:xfrm", place),
  }).map(([name, order]) => [
    name,
    new RegExp(`^${order.replace(/(\S+?)([?*+]?)(?: |$)/g, "(?:$1 )$2")}$`),
  ]),
);

/** Drawings of older programs: they keep the pictures of embedded objects, by relationship. */
export const OLD_DRAWING = {
  names: words(
    "xml v:shapetype v:fill v:stroke v:shadow v:formulas v:f v:path v:shape v:imagedata o:shapelayout o:idmap o:lock",
  ),
  attributes: words(
    `id type style coordsize coordorigin path adj filled fillcolor stroked strokecolor strokeweight joinstyle eqn
    gradientshapeok aspectratio data v:ext o:spt o:spid o:connecttype o:preferrelative o:extrusionok o:relid o:title
    o:ole o:oleicon on color color2 obscured offset recolor cropleft cropright croptop cropbottom`,
  ),
};

/** What a click may do: lead to a slide of this deck, or play what is on the slide. */
export const ACTION =
  /^(?:|ppaction:\/\/(?:hlinksldjump|media|noaction|hlinkshowjump\?jump=\w+))$/i;
/** What an animation may tell a film or sound. */
export const COMMAND = /^(?:playFrom\([\d.]*\)|play|pause|resume|stop|togglePause)$/;

/**
 * Captures the last word of a relationship's type, so the older, strict and extension forms of
 * "image" all give "image". Both ends are anchored, and a type with a further slash after that
 * word doesn't match. Backslashes are doubled because the template literal would swallow single
 * ones. There is no global flag, so exec keeps no position between calls.
 */
const RELATIONSHIP = new RegExp(
  `^(?:${open}/officeDocument/2006|${strict}/officeDocument|${extensions}/20\\d\\d(?:/\\d\\d)?)/relationships/(\\w+)$`,
);
/**
 * Being listed is needed but not enough. A relationship that leads out of the deck is judged by
 * mayLeadOut or the deck's own file instead, so an image from elsewhere gains nothing from "image"
 * here; "hyperlink" is absent for that reason. heldRels also wants the target among the parts that
 * come along, except for slides and layouts. A new kind of part needs its content type in PARTS or
 * MEDIA as well.
 */
const KINDS = words(
  `image slide slideLayout slideMaster theme themeOverride audio video media package oleObject vmlDrawing chart
  chartUserShapes chartStyle chartColorStyle diagramData diagramLayout diagramQuickStyle diagramColors diagramDrawing`,
);

/**
 * An unknown type gives the empty string, which is neither in KINDS nor equal to "hyperlink", so
 * both functions below refuse it.
 */
const kindOf = (type: string) => RELATIONSHIP.exec(type)?.[1] ?? "";

/** Whether a relationship of that type may lead to a part that comes along. */
export const mayLeadTo = (type: string): boolean => KINDS.has(kindOf(type));

/** Of relationships that lead out of the deck, only what a reader follows by hand comes along. */
export const mayLeadOut = (type: string, target: string): boolean =>
  kindOf(type) === "hyperlink" && isWebAddress(target);

/**
 * Stem for the keys of PARTS, without the dot that follows. Those keys are compared exactly, case
 * included, unlike MEDIA, which heldPart asks first. A part whose type fits neither is left out.
 */
const office = "application/vnd.openxmlformats-officedocument";
/**
 * The words joined to this stem are content types, and some differ from the relationship kinds for
 * the same part: "diagramStyle" here is "diagramQuickStyle" in KINDS, and "chartshapes" is
 * "chartUserShapes". Making them alike would cause those parts or their relationships to be
 * dropped.
 */
const drawing = `${office}.drawingml`;

/** How parts are looked at, by their content types. */
export const PARTS: ReadonlyMap<string, "xml" | "old drawing" | "object" | "package"> = new Map([
  ...["slideLayout", "slideMaster"].map(
    kind => [`${office}.presentationml.${kind}+xml`, "xml"] as const,
  ),
  ...["theme", "themeOverride"].map(kind => [`${office}.${kind}+xml`, "xml"] as const),
  ...["chart", "chartshapes", "diagramData", "diagramLayout", "diagramStyle", "diagramColors"].map(
    kind => [`${drawing}.${kind}+xml`, "xml"] as const,
  ),
  ["application/vnd.ms-office.drawingml.diagramDrawing+xml", "xml"],
  ["application/vnd.ms-office.chartstyle+xml", "xml"],
  ["application/vnd.ms-office.chartcolorstyle+xml", "xml"],
  [`${office}.vmlDrawing`, "old drawing"],
  [`${office}.oleObject`, "object"],
  ["application/msword", "object"],
  ["application/vnd.ms-excel", "object"],
  ["application/vnd.ms-powerpoint", "object"],
  [`${office}.wordprocessingml.document`, "package"],
  [`${office}.spreadsheetml.sheet`, "package"],
  [`${office}.presentationml.presentation`, "package"],
]);
/** These are only ever shown or played. */
export const MEDIA =
  /^(?:image\/(?:png|jpe?g|gif|bmp|tiff|webp|x-emf|x-wmf|emf|wmf|vnd\.ms-photo)|application\/pdf|(?:audio|video)\/[\w.+-]+|model\/gltf(?:-binary|\+json))$/i;

/** The programs whose objects may come, by their ids as a file has them. A package may be any program itself. */
export const OBJECTS = words(
  `00000000000000000000000000000000
  02ce020000000000c000000000000046 03ce020000000000c000000000000046
  0308020000000000c000000000000046 1008020000000000c000000000000046
  2008020000000000c000000000000046 2108020000000000c000000000000046
  0009020000000000c000000000000046 0609020000000000c000000000000046
  118d81649b4fcf1186ea00aa00b929e8 108d81649b4fcf1186ea00aa00b929e8
  f012020000000000c000000000000046 80dcfd73a9ae1a1098a700aa00374959
  65ca01b8fca1d01185ad444553540000 5f7bd03f7ab14342949b94c5a9d2e465
  801cb0023de01a10b29400dd010f2bf9`,
);

/** Functions of a sheet that ask a server or another program. */
export const CALLING = /\b(?:_xlfn\.)?(?:WEBSERVICE|IMAGE|DDE|RTD|CALL|REGISTER\.ID)\s*\(/i;

/** What an embedded document consists of: no macros, no controls, and nothing that is read from elsewhere. */
export const IN_PACKAGE = new RegExp(
  [
    String.raw`\[Content_Types\]\.xml`,
    "(?:_rels|docProps|customXml)/.+",
    String.raw`xl/(?:workbook|styles|sharedStrings|calcChain|metadata)\.xml`,
    String.raw`xl/printerSettings/\w+\.bin`,
    String.raw`word/(?:document|\w*notes|comments\w*|fontTable|(?:footer|header)\d*|numbering|styles\w*|\w*[sS]ettings)\.xml`,
    String.raw`ppt/(?:presentation|\w+Props|tableStyles)\.xml`,
    String.raw`(?:xl|word|ppt)/_rels/\w+\.xml\.rels`,
    String.raw`(?:xl|word|ppt)/(?:charts|chartsheets|diagrams|drawings|glossary|media|slideLayouts|slideMasters|slides|tables|theme|worksheets)/(?:_rels/)?[\w -]+\.(?:xml|xml\.rels|png|jpe?g|gif|emf|wmf|tiff?)`,
  ]
    .map(path => `^${path}$`)
    .join("|"),
);
