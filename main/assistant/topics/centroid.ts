/** Share of the old centroid that a new message leaves. */
const inertia = 0.85;

/** The running mean of a topic's embeddings, of length 1, with one more embedding in it. */
export function updateCentroid(
  centroid: readonly number[] | undefined,
  embedding: readonly number[],
): number[] {
  if (!centroid) return toUnitLength(embedding);
  return toUnitLength(
    centroid.map((value, index) => inertia * value + (1 - inertia) * (embedding[index] ?? 0)),
  );
}

/** The cosine of the angle between a message's embedding and a centroid. */
export function topicSimilarity(embedding: readonly number[], centroid: readonly number[]): number {
  const lengths = lengthOf(embedding) * lengthOf(centroid);
  if (!lengths) return 0;
  return centroid.reduce((sum, value, index) => sum + value * (embedding[index] ?? 0), 0) / lengths;
}

const lengthOf = (vector: readonly number[]) =>
  Math.sqrt(vector.reduce((sum, value) => sum + value * value, 0));

function toUnitLength(vector: readonly number[]): number[] {
  const length = lengthOf(vector);
  return length ? vector.map(value => value / length) : [...vector];
}
