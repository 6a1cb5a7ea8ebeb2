/** The logos: a white line drawing on a grid of 40 over the app's own colour. */
export const logos: Record<string, { colour: string; drawing: string }> = {
  tavri: {
    colour: "#0b6fe8",
    drawing: "M12 13.5h16M20 13.5v9.25a4.75 4.75 0 0 0 4.75 4.75H27",
  },
  drive: {
    colour: "#2a78e4",
    drawing: "M14 27a5 5 0 0 1-.6-9.96 7 7 0 0 1 13.5 1.5A4.3 4.3 0 0 1 26.7 27z",
  },
  telvo: {
    colour: "#5a55d6",
    drawing: "M13 11h9l5 5v13H13zM22 11v5h5M17 20.5h6M17 24.5h6",
  },
  zunda: {
    colour: "#0d8f86",
    drawing:
      "M20 10.5l8.5 4.75v9.5L20 29.5l-8.5-4.75v-9.5zM20 20l8.5-4.75M20 20v9.5M20 20l-8.5-4.75",
  },
  rilla: {
    colour: "#d9682b",
    drawing: "M11 14.5l2 2 3.5-4M11 24.5l2 2 3.5-4M20.5 15h8.5M20.5 25h8.5",
  },
  learn: {
    colour: "#2c9556",
    drawing: "M20 12l11 5.5L20 23 9 17.5zM13.5 20v5.5c3 2.7 10 2.7 13 0V20M31 17.5V24",
  },
  parlo: {
    colour: "#b8458a",
    drawing: "M11 14.5h12.5v11H11zM23.5 18.5l5.5-3v9l-5.5-3",
  },
};
