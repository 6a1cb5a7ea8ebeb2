import { NodeSelection, type Transaction } from "prosemirror-state";
import { bytesOf } from "../../../../main/common/base64.ts";
import { ommlToLatex } from "../../../../main/common/equations/latex.ts";
import { LatexError } from "../../../../main/common/equations/read-latex.ts";
import { tryParseXml } from "../../../../main/docx/xml/nodes.ts";
import { elementBlock } from "../../../../main/docx/xml/raw.ts";
import { type Command, command, field, filled, webAddressOf, worded } from "../../common/index.ts";
import { type Picture, pictureOfFile } from "../../common/office-picture.ts";
import { selectedRanges } from "../editing/cells.ts";
import type { Editor } from "../editing/editor.ts";
import { wordsIn } from "../editing/find.ts";
import {
  equationNode,
  insertComment,
  insertInline,
  insertTable,
  linkAt,
  pictureNode,
  replaceInline,
  roomInText,
  setLink,
} from "../editing/insert.ts";
import { breakPage } from "../editing/keys.ts";
import { forgetPlace, keepPlace, land } from "../editing/landing.ts";
import { isOfObject, leaveObject } from "../editing/selected-object.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";

/** As given for the last comment. */
let author = "";

export function insertCommands(editor: Editor) {
  const when = editor.view.editable;
  return {
    "insert-table": {
      label: texts.table,
      icon: "table",
      when,
      run: () => editor.change(tr => insertTable(tr, 3, editor.source)),
    },
    "insert-image": {
      label: `${texts.image}…`,
      icon: "image",
      when,
      run: () => insertPicture(editor),
    },
    "insert-page-break": {
      label: texts.pageBreak,
      when,
      run: () => editor.change(tr => breakPage(tr, editor.looks)),
    },
    "insert-link": linkCommand(editor),
    "insert-equation": equationCommand(editor),
    "insert-comment": command({
      label: texts.comment,
      when,
      fields: () => ({
        text: field.lines(texts.commentText, "", { required: true }),
        name: field.text(texts.commentAuthor, author),
      }),
      run({ text, name }) {
        author = name.trim();
        editor.change(tr => insertComment(tr, text, author));
      },
    }),
  } satisfies Record<string, Command>;
}

async function insertPicture({ view, looks }: Editor): Promise<void> {
  view.dispatch(leaveObject(view.state.tr));
  // What is typed as soon as the picture is chosen goes behind it.
  const place = keepPlace(view);
  try {
    const file = await tavri.images.pick();
    if (!file) return;
    const reading = pictureOfFile(bytesOf(file.base64), file.mime).catch(() => {
      throw worded(filled(texts.badPicture, file.name));
    });
    view.focus();
    const put = (tr: Transaction, picture: Picture) =>
      insertInline(tr, pictureNode(picture, roomInText(tr, looks)));
    await land(view, reading, put, place);
  } finally {
    forgetPlace(view, place);
  }
}

/** On a link it changes that link. */
function linkCommand(editor: Editor): Command {
  const place = () => {
    const { selection, doc } = editor.view.state;
    const link = linkAt(selection);
    const range = link && selection.to <= link.to ? link : selection;
    return { range, href: link?.href ?? "", shown: wordsIn(doc, range, editor.looks, " ") };
  };
  return command({
    label: texts.link,
    keys: "Ctrl+K",
    when: editor.view.editable,
    fields() {
      const { href, shown } = place();
      return {
        address: field.text(texts.address, href, {
          required: !href,
          hint: href ? texts.emptyUnlinks : undefined,
        }),
        text: field.text(texts.linkText, shown, {
          when: () => editor.view.state.selection.$from.sameParent(editor.view.state.selection.$to),
        }),
      };
    },
    run({ address, text }) {
      const { range, href, shown } = place();
      const words =
        range.from === range.to ? text || address.trim() : text === shown ? undefined : text;
      const typed = address.trim();
      // A file may name others, by addresses that nobody could type here.
      const isMeant = address === href || typed.startsWith("#") || (href && !typed);
      const target = isMeant ? typed : webAddressOf(typed);
      const { selection } = editor.view.state;
      const linked = words && isOfObject(selection) ? { from: range.to, to: range.to } : range;
      const ranges = linked === selection ? selectedRanges(selection) : [linked];
      editor.change(tr => {
        for (const one of ranges) setLink(tr, one, target, words);
      });
    },
  });
}

/** On an equation it changes that equation. */
function equationCommand(editor: Editor): Command {
  const selected = (): string => {
    const { selection } = editor.view.state;
    return (selection instanceof NodeSelection && selection.node.attrs.xml) || "";
  };
  return command({
    label: texts.equation,
    when: editor.view.editable,
    fields() {
      const old = tryParseXml(elementBlock(selected(), "m:oMath"));
      return {
        latex: field.lines(texts.latex, (old && ommlToLatex(old)) ?? "", {
          required: true,
          hint: texts.latexHint,
        }),
      };
    },
    run({ latex }) {
      const put = selected().startsWith("<m:") ? replaceInline : insertInline;
      try {
        editor.change(tr =>
          put(
            tr,
            equationNode(
              latex,
              selected().startsWith("<m:oMathPara") || tr.selection.$from.parent.content.size === 0,
            ),
          ),
        );
      } catch (error) {
        throw error instanceof LatexError
          ? worded(error.message ? filled(texts.badLatex, error.message) : texts.latexEndsEarly)
          : error;
      }
    },
  });
}
