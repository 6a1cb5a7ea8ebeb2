import { useEffect, useState } from "react";

/** The lit cells of each frame, on a grid of 5 by 5 counted from 1 row by row. */
const workingGlyphFrames = [
  [11, 8, 15, 18],
  [6, 16, 13, 10, 20],
  [7, 6, 12, 17, 16, 3, 10, 9, 14, 19, 20, 23],
  [1, 2, 3, 4, 5, 21, 22, 23, 24, 25, 7, 12, 17, 9, 14, 19],
  [1, 7, 14, 9, 5, 21, 17, 19, 25, 12],
  [6, 7, 13, 9, 10, 16, 17, 19, 20],
  [11, 7, 3, 9, 15, 19, 23, 17],
];
const cells = Array.from({ length: 25 }, (_, index) => index + 1);
const frameMs = 225;
const restingFrame = 3;

/** A small pattern that keeps changing while Pirro works; at rest otherwise, and for those who want no movement. */
export function WorkingGlyph({ working }: { working: boolean }) {
  const [calm] = useState(() => matchMedia("(prefers-reduced-motion: reduce)").matches);
  const still = calm || !working;
  const [running, setFrame] = useState(0);
  useEffect(() => {
    if (still) return;
    const timer = setInterval(
      () => setFrame(now => (now + 1) % workingGlyphFrames.length),
      frameMs,
    );
    return () => clearInterval(timer);
  }, [still]);
  const frame = still ? restingFrame : running;
  const lit = workingGlyphFrames[frame];
  const fading = workingGlyphFrames.at(frame - 1);
  return (
    <svg className="working-glyph" viewBox="0 0 20 20" width="16" height="16" aria-hidden="true">
      {cells.map(cell => (
        <rect
          key={cell}
          x={((cell - 1) % 5) * 4 + 0.5}
          y={Math.floor((cell - 1) / 5) * 4 + 0.5}
          width="3"
          height="3"
          rx="0.75"
          opacity={lit?.includes(cell) ? 1 : fading?.includes(cell) ? 0.3 : 0}
        />
      ))}
    </svg>
  );
}
