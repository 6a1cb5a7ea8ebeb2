/*
 * Lets a language model read and change the note in a textarea, and follows the links to blocks
 * that it puts into its answers. Each call works on the field's current text. The tools that
 * change it build the whole new note first and pass it to one writer, which puts just the
 * differing stretch into the field's history. What was last read is remembered between calls, so
 * that a note is not replaced unread. Links count top-level blocks and hold as long as no block
 * before them is added or removed.
 */
import type { RefObject } from "react";
import { z } from "zod";
import { type AgentDefinition, agentTool } from "../common/index.ts";
import { changeBetween, historyOf, showCaret } from "./history.ts";
import { texts } from "./texts.ts";

const SLICE_CHARS = 48_000;

const system = `The document is a note in Markdown, with tables, task lists and footnotes.
Put all changes that belong together into one call: each call is one step of the user's undo.
To point at a place in your answer, link to it as list_headings tells: [Title](mdnav://block/3).`;

/** The agent of the note in a field. `showField` brings the field into view where the window hides it. */
export function noteAgent(
  fieldRef: RefObject<HTMLTextAreaElement | null>,
  showField: () => void,
): AgentDefinition {
  const field = () => fieldRef.current as HTMLTextAreaElement;
  /** The note as the model knows it. */
  let seen = "";

  function write(note: string): void {
    const before = field().value;
    const { text, start, end } = changeBetween(before, note);
    if (note !== before) historyOf(field()).replace(text, start, end);
    // A model that knew the text before its own change knows the result too. If the user has typed
    // since, `seen` stays behind and write_note refuses. The field is read again because a
    // textarea gives back \r\n as \n.
    if (seen === before) seen = field().value;
  }

  const tools = [
    agentTool({
      name: "read_note",
      label: texts.agentReads,
      description: "Reads the note's text, from a character on, and what the user has selected.",
      input: z.object({ offset: z.int().min(0).default(0) }),
      run({ offset }) {
        seen = field().value;
        return describe(field(), offset);
      },
    }),
    agentTool({
      name: "list_headings",
      label: texts.agentReads,
      description: "Lists the note's headings, each with the link that leads to it.",
      input: z.object({ depth: z.int().min(1).default(6).describe("The deepest level to list.") }),
      // Links are numbered before the filter, so they count blocks and not headings: heading,
      // paragraph, heading gives block/0 and block/2.
      run: async ({ depth }) =>
        (await blocksOf(field().value))
          .map((block, index) => ({ ...block, link: `mdnav://block/${index}` }))
          .filter(({ level }) => level <= depth)
          .map(({ source, link }) => ({ heading: source, link })),
    }),
    agentTool({
      name: "edit_note",
      label: texts.agentEdits,
      description:
        "Replaces passages, one after the other. Each `find` is exact text that stands in the note just once. If one does not, nothing changes.",
      input: z.object({
        edits: z.array(z.object({ find: z.string().min(1), replace: z.string() })).min(1),
      }),
      // Each edit searches the result of the one before. A failing one throws before `write` is
      // reached, so the field keeps its text.
      run: ({ edits }) => write(edits.reduce(edited, field().value)),
    }),
    agentTool({
      name: "insert_text",
      label: texts.agentWrites,
      description:
        "Adds text at the note's start, at its end, or behind the user's caret. Give it the line breaks that it needs.",
      input: z.object({ text: z.string().min(1), at: z.enum(["start", "end", "caret"]) }),
      run({ text, at }) {
        const { value, selectionEnd } = field();
        // With a selection, "caret" means its end: the selected text stays.
        const place = { start: 0, end: value.length, caret: selectionEnd }[at];
        write(value.slice(0, place) + text + value.slice(place));
      },
    }),
    agentTool({
      name: "write_note",
      label: texts.agentWrites,
      description: "Replaces the whole note. For an empty note, or when most of it changes.",
      input: z.object({ text: z.string() }),
      run({ text }) {
        // A blank note may be replaced without reading it.
        if (field().value.trim() && field().value !== seen) {
          throw new Error("The note holds text that you have not read. Read it first.");
        }
        write(text);
      },
    }),
  ];

  async function navigate(target: number | string): Promise<void> {
    // A string, or a number without a block, leads nowhere.
    const block = typeof target === "number" && (await blocksOf(field().value))[target];
    if (!block) return;
    showField();
    field().setSelectionRange(block.start, block.start);
    showCaret(field());
  }
  return { system, tools, navigate };
}

/**
 * A note of 100,000 characters read from 0 gives the first 48,000 and names 48000 as the next
 * offset.
 */
function describe({ value, selectionStart, selectionEnd }: HTMLTextAreaElement, offset: number) {
  const end = offset + SLICE_CHARS;
  const selected = value.slice(selectionStart, selectionEnd);
  return [
    value.slice(offset, end) || "[No text.]",
    end < value.length && `[Up to character ${end} of ${value.length}. Read on from there.]`,
    selected && `[The user has selected: ${JSON.stringify(selected.slice(0, 8000))}]`,
  ]
    .filter(Boolean)
    .join("\n\n");
}

function edited(note: string, { find, replace }: { find: string; replace: string }): string {
  const at = note.indexOf(find);
  if (at < 0) throw new Error(`Not in the note: ${JSON.stringify(find)}`);
  // This finds overlapping matches too: "aa" stands in "aaa" at 0 and at 1.
  if (at !== note.lastIndexOf(find)) {
    throw new Error(
      `More than once in the note; add what stands around it: ${JSON.stringify(find)}`,
    );
  }
  // Joined from slices, because `String.replace` would read signs such as $& in the new text as
  // patterns.
  return note.slice(0, at) + replace + note.slice(at + find.length);
}

async function blocksOf(note: string) {
  const { parseMarkdown } = await import("./parse.ts");
  return parseMarkdown(note).children.map(block => {
    const start = block.position?.start.offset ?? 0;
    // Infinity is above any depth asked for, so other blocks drop out of the list of headings.
    const level = block.type === "heading" ? block.depth : Number.POSITIVE_INFINITY;
    return { start, level, source: note.slice(start, block.position?.end.offset) };
  });
}
