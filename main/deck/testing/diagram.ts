/** A node of a diagram: its text, then its children; "!" before the text makes it an assistant. */
export type DiagramNode = readonly [text: string, ...children: DiagramNode[]];

/** The data part of a SmartArt diagram with the given top nodes. */
export function diagramData(...roots: readonly DiagramNode[]): string {
  const points = [`<dgm:pt modelId="root" type="doc"/>`];
  const links: string[] = [];
  const add = ([text, ...children]: DiagramNode, parent: string, place: number): void => {
    const id = `n${points.length}`;
    const type = text.startsWith("!") ? ` type="asst"` : "";
    points.push(
      `<dgm:pt modelId="${id}"${type}><dgm:t><a:p><a:r><a:t>${text.replace("!", "")}</a:t></a:r></a:p></dgm:t></dgm:pt>`,
    );
    links.push(`<dgm:cxn srcId="${parent}" destId="${id}" srcOrd="${place}"/>`);
    children.forEach((child, i) => {
      add(child, id, i);
    });
  };
  roots.forEach((root, i) => {
    add(root, "root", i);
  });
  return `<dgm:dataModel><dgm:ptLst>${points.join("")}</dgm:ptLst><dgm:cxnLst>${links.join("")}</dgm:cxnLst></dgm:dataModel>`;
}
