import { type ComponentProps, type CSSProperties, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { Point, Viewport } from "../../../../main/deck/render/scene/index.ts";
import { classNames } from "../../../../ui/index.ts";

/**
 * A sheet of a scene's size, scaled into the middle of the room that its parent gives. What stands on it is placed in
 * the scene's pixels; `--px` is one pixel of the screen.
 */
export function Fitted(props: ComponentProps<"div"> & { size: Viewport }) {
  const { size, className, children, ...rest } = props;
  const { widthPx: width, heightPx: height } = size;
  const ref = useRef<HTMLDivElement>(null);
  const [room, setRoom] = useState({ width: 0, height: 0 });
  useLayoutEffect(() => {
    const element = ref.current as HTMLElement;
    const measure = () => setRoom({ width: element.clientWidth, height: element.clientHeight });
    // Before the browser paints: the sheet would stand in its new room at its old size.
    const observer = new ResizeObserver(() => flushSync(measure));
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, []);
  const scale = Math.min(room.width / width, room.height / height) || 1;
  const style = {
    width,
    height,
    scale,
    left: Math.round((room.width - width * scale) / 2),
    top: Math.round((room.height - height * scale) / 2),
    "--px": `${1 / scale}px`,
  } as CSSProperties;
  return (
    <div ref={ref} className="fitted">
      <div {...rest} className={classNames("sheet", className)} style={style}>
        {children}
      </div>
    </div>
  );
}

/** Where a pointer is on a sheet, in the scene's pixels, and how many of those one pixel of the screen is. */
export function pointOn(sheet: HTMLElement, at: { clientX: number; clientY: number }) {
  const { left, top, width } = sheet.getBoundingClientRect();
  const px = sheet.offsetWidth / width;
  const point: Point = { x: (at.clientX - left) * px, y: (at.clientY - top) * px };
  return { point, px };
}
