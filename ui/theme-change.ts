/**
 * For a page whose theme has just changed: grounds that would follow slowly are there at once. Text is, and would not be
 * seen on the old ones.
 */
export function settleColours(): void {
  for (const change of document.getAnimations())
    if (change instanceof CSSTransition) change.finish();
}
