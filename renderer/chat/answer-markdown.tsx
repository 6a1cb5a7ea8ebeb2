import { memo, useRef } from "react";
import Markdown, { type Components, defaultUrlTransform, type Options } from "react-markdown";
import type { ChatCitation } from "../../bridge/records/index.ts";
import { markdownDialect } from "../../ui/markdown-dialect.ts";
import { answerSyntax, citeScheme } from "./answer-syntax.ts";
import { Citations, CiteBadge } from "./cite-badge.tsx";
import { isDefinitions, mayNameLinks } from "./link-definitions.ts";
import { NavLink } from "./nav-link.tsx";
import { isNavLink } from "./nav-target.ts";
import { type Blocks, splitBlocks } from "./split-blocks.ts";

/** Keeps the addresses that mean something here, and of the others those that are safe. */
const answerUrlTransform = (url: string) =>
  url.startsWith(citeScheme) || isNavLink(url) ? url : defaultUrlTransform(url);

const plugins: Options["remarkPlugins"] = [...markdownDialect, answerSyntax];
const withDefinitions: typeof plugins = [...markdownDialect, [answerSyntax, { definitions: true }]];
const components: Components = {
  a({ href = "", children }) {
    const number = href.startsWith(citeScheme) ? href.slice(citeScheme.length) : "";
    return /^\d+$/.test(number) ? (
      <CiteBadge number={Number(number)} />
    ) : (
      <NavLink address={href}>{children}</NavLink>
    );
  },
  // The mark of a task, which nobody can change here.
  input: ({ checked }) => (checked ? "☑" : "☐"),
  table: ({ children }) => (
    <div className="answer-table">
      <table>{children}</table>
    </div>
  ),
};
const headAndRows: Components = { ...components, table: ({ children }) => children };
const rowsAlone: Components = { ...headAndRows, thead: () => null };

interface PieceProps {
  text: string;
  /** Where the links lead that the text only names; empty when it names none. */
  definitions: string;
  as?: Components;
}

const Piece = memo(function Piece({ text, definitions, as = components }: PieceProps) {
  return (
    <Markdown
      remarkPlugins={definitions ? withDefinitions : plugins}
      urlTransform={answerUrlTransform}
      components={as}
    >
      {definitions ? `${definitions}\n\n${text}` : text}
    </Markdown>
  );
});

const longTable = /^\|.*\n\|[ :|-]+\n(\|.*\n){30}(\|.*\n?)+\s*$/;
const rowsAtOnce = 20;

/** A table that is drawn in groups of rows, so that a new row has only its own group parsed again. */
function LongTable({ text, definitions }: PieceProps) {
  const [names, rule, ...rows] = text.trimEnd().split("\n");
  const groups = Array.from({ length: Math.ceil(rows.length / rowsAtOnce) }, (_, index) =>
    [names, rule, ...rows.slice(index * rowsAtOnce, (index + 1) * rowsAtOnce)].join("\n"),
  );
  return (
    <div className="answer-table">
      <table>
        {groups.map((group, index) => (
          <Piece
            // biome-ignore lint/suspicious/noArrayIndexKey: rows are only added at the end
            key={index}
            text={group}
            definitions={definitions}
            as={index ? rowsAlone : headAndRows}
          />
        ))}
      </table>
    </div>
  );
}

const Block = memo(function Block(props: PieceProps) {
  return longTable.test(props.text) ? <LongTable {...props} /> : <Piece {...props} />;
});

/** The text of an answer. While it grows, only its last block is parsed again. */
export default function AnswerMarkdown({
  text,
  citations,
}: {
  text: string;
  citations: readonly ChatCitation[];
}) {
  const blocks = useRef<Blocks>(undefined);
  blocks.current = splitBlocks(text, blocks.current);
  const { parts } = blocks.current;
  const definitions = parts.filter(isDefinitions).join("\n");
  return (
    <Citations value={citations}>
      {parts.map((part, index) => (
        <Block
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only added at the end
          key={index}
          text={part}
          definitions={definitions && mayNameLinks(part) ? definitions : ""}
        />
      ))}
    </Citations>
  );
}
