/** Joins the pieces of an answer that arrive between two frames, so that each frame draws them once. */
export function joinDeltas(apply: (text: string) => void) {
  let text = "";
  let frame = 0;
  const flush = () => {
    cancelAnimationFrame(frame);
    frame = 0;
    const joined = text;
    text = "";
    if (joined) apply(joined);
  };
  return {
    /** Takes a piece, or answers false when the data holds none. */
    add(data: unknown): boolean {
      const piece = (data as { text?: unknown } | null)?.text;
      if (typeof piece !== "string") return false;
      text += piece;
      // A hidden page draws no frames.
      if (document.hidden) flush();
      else frame ||= requestAnimationFrame(flush);
      return true;
    },
    /** Applies what has been joined: something else is about to follow it. */
    flush,
    drop() {
      cancelAnimationFrame(frame);
      text = "";
    },
  };
}
