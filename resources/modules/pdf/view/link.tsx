import type { MouseEvent } from "react";
import { state } from "../editor.ts";
import { showPage } from "../edits/pages.ts";
import type { Link } from "../reader/annotations.ts";
import { placeOf, type View } from "../reader/page.ts";
import { texts } from "../texts.ts";

/** A link of the file. The host opens an address outside; any other leads to a page. */
export function PageLink({ link: { rect, url, dest }, view }: { link: Link; view: View }) {
  const follow = async (event: MouseEvent) => {
    if (url) return;
    event.preventDefault();
    showPage(state.edits.order.indexOf((await state.reader?.pageAt(dest)) ?? -1));
  };
  return (
    // biome-ignore lint/a11y/useAnchorContent: its words are part of the page's picture
    <a
      className="page-link"
      href={url ?? "#"}
      target="_blank"
      rel="noreferrer"
      title={url ?? texts.goToPage}
      draggable={false}
      style={placeOf(view, rect)}
      onClick={follow}
    />
  );
}
