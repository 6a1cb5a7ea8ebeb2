import {
  appendContent,
  childXml,
  editChildren,
  editElements,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { SlideSize } from "../../model/index.ts";
import type { PptxArchive } from "../../reader/index.ts";
import { defined } from "../../reader/values.ts";
import { stretchMasters } from "../deck/resize.ts";
import { layoutPathsOf } from "../layout/layouts.ts";
import { editPart, nextMasterOrLayoutId, PRESENTATION_PATH } from "../package/parts.ts";
import { ensurePartRelationship } from "../package/relationships.ts";
import { defaultTextStyleOf } from "./default-text.ts";
import { archiveOf, collectPartTree, importParts, type PartTree } from "./part-tree.ts";

/** What gives a copied slide its look: its master with all its layouts, its theme, and their pictures. */
export interface ClipChain extends PartTree {
  layoutPath: string;
  masterPath: string;
  themePath?: string | undefined;
  /** What `defaultTextStyleOf` its deck gives. */
  textStyle?: string | undefined;
}

export function collectLayoutChain(archive: PptxArchive, slidePath: string): ClipChain | undefined {
  const { layoutPath, masterPath, themePath } = archive.resolveSlideChain(slidePath);
  if (layoutPath === undefined || masterPath === undefined) return undefined;
  const textStyle = defaultTextStyleOf(archive);
  const tree = collectPartTree(archive, [layoutPath]);
  return defined({ layoutPath, masterPath, themePath, textStyle, ...tree });
}

/** A chain whose master and layouts fill slides of another size. */
export function stretchedChain(chain: ClipChain, from: SlideSize, to: SlideSize): ClipChain {
  if (from.cx === to.cx && from.cy === to.cy) return chain;
  const archive = archiveOf(chain);
  const parts = { ...chain.parts };
  for (const path of stretchMasters(archive, from, to))
    parts[path] = Buffer.from(archive.readBytes(path) ?? []).toString("base64");
  return { ...chain, parts };
}

/** The deck's layout that is the chain's own; when it has none, the chain is imported. Nothing when it cannot be. */
export function resolvePastedLayout(archive: PptxArchive, chain: ClipChain): string | undefined {
  const source = archiveOf(chain);
  if (!source.has(chain.layoutPath) || !source.has(chain.masterPath)) return undefined;
  const matching = findMatchingLayout(archive, source, chain.layoutPath);
  if (matching || !childXml(archive.readText(PRESENTATION_PATH) ?? "", "p:sldMasterIdLst"))
    return matching;
  const firstId = nextMasterOrLayoutId(archive, "master");
  const paths = importParts(archive, chain);
  registerSlideMaster(archive, paths.get(chain.masterPath) as string, firstId);
  return paths.get(chain.layoutPath);
}

/** The first layout of a deck that looks as one of another deck does. */
export function findMatchingLayout(
  archive: PptxArchive,
  source: PptxArchive,
  layoutPath: string,
): string | undefined {
  const look = lookOf(source, layoutPath);
  return layoutPathsOf(archive).find(path => lookOf(archive, path) === look);
}

/**
 * The texts of a layout, its master and theme, without what an import or a new size makes anew: the numbers in the list
 * of layouts, and creation ids.
 */
function lookOf(archive: PptxArchive, layoutPath: string): string {
  const master = archive.firstTarget(layoutPath, "slideMaster") ?? "";
  const theme = archive.readText(archive.firstTarget(master, "theme") ?? "");
  const masterXml = editChildren(archive.readText(master) ?? "", "p:sldLayoutIdLst", () => "");
  const shapes = `${archive.readText(layoutPath)}${masterXml}`;
  return shapes.replace(/(:creationId\b[^>]*\bid=")[^"]*/g, "$1") + theme;
}

/** Lists a master in the presentation. It and its layouts take ids from `firstId` on: none may occur twice in a deck. */
function registerSlideMaster(archive: PptxArchive, path: string, firstId: number): void {
  editPart(archive, path, xml =>
    editElements(xml, "p:sldLayoutId", (entry, i) =>
      withAttributes(entry, { id: firstId + 1 + i }),
    ),
  );
  const rId = ensurePartRelationship(archive, PRESENTATION_PATH, "slideMaster", path);
  const entry = xmlElement("p:sldMasterId", { id: firstId, "r:id": rId });
  editPart(archive, PRESENTATION_PATH, xml =>
    editChildren(xml, "p:sldMasterIdLst", list => appendContent(list, entry)),
  );
}
