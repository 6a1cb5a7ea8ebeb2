/** Whether a drawing is turned so far that its width runs down the sheet. */
export const liesOnItsSide = (degrees: number) => Math.round(degrees / 90) % 2 !== 0;
