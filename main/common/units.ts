/** The lengths of office files. EMU are their finest: every other unit is a whole number of them. */

export const EMU_PER_TWIP = 635;
export const EMU_PER_PX = 9525;
export const EMU_PER_POINT = 12_700;
export const EMU_PER_CM = 360_000;
