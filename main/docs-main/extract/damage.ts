/** What a read gives, or else this: a damaged table costs what it says, and none of the words around it. */
export function unlessDamaged<Found>(read: () => Found, otherwise: Found): Found {
  try {
    return read();
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
    return otherwise;
  }
}
