import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { Icon } from "../../../../ui/index.ts";

/** Tells the films and sounds of a slide from its pictures. */
export function MediaBadges({ scene }: { scene: SlideRender }) {
  return scene.nodes
    .filter(node => "media" in node)
    .map(({ id, box }) => (
      <span key={id} className="media-badge" style={{ left: box.centerX, top: box.centerY }}>
        <Icon name="play" size={32} />
      </span>
    ));
}
