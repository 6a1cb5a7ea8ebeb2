/*
 * Builds small packages from a few parts, reads each through the whole reader and compares the
 * model with what its row expects. A row holds a title, the parts by path and the expected fields.
 * The helpers write the markup that several rows or entries share, and each row covers one kind of
 * part, including what a document without it reads as.
 */
import { expect, test } from "vitest";
import { bibliographyNamespace, namespaces } from "../package/namespaces.ts";
import { p, r, read, say, val, w, within } from "../testing.ts";

/**
 * The root declares the w prefix because removePersonalInformation is accepted under a declared
 * prefix alone. Without it the row "settings" would read that flag as false.
 */
const settings = (...content: string[]) => ({
  "word/settings.xml": `<w:settings xmlns:w="${namespaces.w}">${content.join("")}</w:settings>`,
});
/**
 * Two paragraphs, of which the last alone has an id. So comment(2) is known as "P2", which the row
 * "comments" ties to "P1", and the text must come out as "a" and "b" on two lines.
 */
const comment = (id: number) =>
  w(
    "comment",
    `id="${id}" author="Lan"`,
    p(say("a")),
    `<w:p w14:paraId="P${id}">${say("b")}</w:p>`,
  );
/**
 * The text goes in unescaped, which lets calls nest; a literal ampersand has to be written as an
 * entity.
 */
const b = (name: string, text: string) => `<b:${name}>${text}</b:${name}>`;

// biome-ignore format: a table
test.each([
  ["no parts", {}, { themeFonts: null, themeColors: { accent1: "4472C4" }, protection: null, compatibilityMode: 0, removePersonalInfo: false, headerText: null }],
  ["a theme", { "word/theme/theme1.xml": '<a:majorFont><a:latin typeface="A"/><a:font script="Jpan" typeface="J"/></a:majorFont>' }, { themeColors: null, themeFonts: { major: "A", minor: "", majorScripts: { Jpan: "J" } } }],
  ["settings", settings(val("evenAndOddHeaders", "none"), val("defaultTabStop", 708), w("compatSetting", 'name="compatibilityMode" val="15"'), w("removePersonalInformation")), { evenAndOddHeaders: true, defaultTabStopTwips: 708, compatibilityMode: 15, removePersonalInfo: true }],
  ["settings that are off", settings(val("evenAndOddHeaders", 0), val("removePersonalInformation", "False"), w("writeProtection")), { evenAndOddHeaders: false, removePersonalInfo: false, writeProtection: null }],
  ["protection", settings(w("documentProtection", 'edit="readOnly" enforcement="1" hash="h" cryptSpinCount="9"'), w("writeProtection", 'recommended="on"')), { protection: { edit: "readOnly", enforced: true, hash: "h", spinCount: 9 }, writeProtection: { recommended: true } }],
  ["fonts", { "word/fontTable.xml": within("fonts")(w("font"), w("font", 'name="A"', val("pitch", "fixed"))) }, { fontTable: [{ name: "A", pitch: "fixed" }] }],
  ["comments", { "word/comments.xml": within("comments")(comment(1), comment(2)), "word/commentsExtended.xml": '<w15:commentEx w15:paraId="P2" w15:paraIdParent="P1" w15:done="1"/>' }, { comments: [{ id: "1", author: "Lan", text: "a\nb" }, { parentId: "1", done: true }] }],
  ["notes", { "word/endnotes.xml": w("endnote", 'type="separator" id="0"', p()) + w("endnote", 'id="1"', p(r(w("endnoteRef")), say(" "), say("a", w("i"))), "<w:p/>") }, { endnotes: [{ id: "1", text: "a\n", richParas: [[{ text: "a", italic: true }], []] }] }],
  ["sources", { "customXml/item1.xml": "<a/>", "customXml/item2.xml": `<b:Sources xmlns:b="${bibliographyNamespace}">${b("Source", b("Tag", "t") + b("Corporate", "") + b("Last", "L") + b("JournalName", " A&amp;B "))}</b:Sources>` }, { sources: [{ tag: "t", type: "Misc", author: "L", title: "", publisher: "A&B" }] }],
])("a document with %s", async (_, parts, expected) => {
  // Fields that a row leaves out are not compared, but arrays must agree in length: the fonts row
  // thus also shows that the font without a name is dropped.
  expect(await read("", parts)).toMatchObject(expected);
});
