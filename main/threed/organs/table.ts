/** The models of the atlas of human anatomy: one for each organ, sex and side. */

export type Sex = "female" | "male";

/**
 * One model that can be fetched. A row of the table yields up to four: two sexes, and two sides
 * for each.
 */
export interface ReferenceOrgan {
  /**
   * Words, sex and side, as in "kidney-female-left". Requests, the index file and the shipped
   * file's name all use it, so a changed word makes stored entries unfindable.
   */
  readonly id: string;
  readonly sex: Sex;
  /**
   * The side comes first, as in "Right kidney"; without a side it stays in small letters, as in
   * "urinary bladder".
   */
  readonly label: string;
  readonly labelVi: string;
  readonly layer: "organ" | "skeleton" | "fat" | "skin" | "vasculature";
  /**
   * With its letter, as in "v1.3"; the rows hold the bare number.
   */
  readonly version: string;
  /** It never lies among the shipped organs, and is left out when those of a sex are fetched ahead. */
  readonly bundled: boolean;
  /** Its address on the atlas's host. */
  readonly path: string;
}

/** An organ's words, its Vietnamese name, and the version of its female and its male model, where there is one. */
type Row = readonly [
  words: string,
  labelVi: string,
  female: string | null,
  male: string | null,
  more?: {
    /**
     * Gives a right and a left model instead of a single one; both share the row's version.
     */
    readonly sided?: true;
    /**
     * "organ" when left out.
     */
    readonly layer?: ReferenceOrgan["layer"];
    /**
     * A part of the file's name on the atlas's host, "vh" when left out. A wrong one makes an
     * address that leads nowhere.
     */
    readonly source?: string;
  },
];

/**
 * `as const` keeps "skeleton" and "fat" as exact values; as plain strings they would not fit the
 * type of `layer`. The knee needs two of these and spreads them into one object.
 */
const [sided, skeleton, fat] = [{ sided: true }, { layer: "skeleton" }, { layer: "fat" }] as const;

// biome-ignore format: an organ a line
const rows: readonly Row[] = [
  ["palatine-tonsil", "Amidal", "1.2", "1.2", sided],
  ["urinary-bladder", "Bàng quang", "1.2", "1.2"],
  ["renal-pelvis", "Bể thận", "1.0", "1.0", sided],
  ["ovary", "Buồng trứng", "1.3", null, sided],
  ["manubrium", "Cán xương ức", "1.0", null, skeleton],
  ["skin", "Da", "1.5", "1.4", { layer: "skin" }],
  ["intervertebral-disk", "Đĩa đệm", "1.0", "1.0", skeleton],
  ["liver", "Gan", "1.2", "1.2"],
  ["knee", "Gối", "1.3", "1.2", { ...sided, ...skeleton }],
  ["lymph-node", "Hạch bạch huyết", "1.4", "1.4", { source: "nih" }],
  ["trachea", "Khí quản", "1.1", "1.1"],
  ["spleen", "Lách", "1.3", "1.3"],
  ["omentum", "Mạc nối", "1.0", "1.0", fat],
  ["epiploic-appendage-of-transverse-colon", "Túi thừa mạc nối của đại tràng ngang", "1.0", "1.0", fat],
  ["blood-vasculature", "Mạch máu", "1.3", "1.3", { layer: "vasculature" }],
  ["eye", "Mắt", "1.3", "1.3", sided],
  ["mouth", "Miệng", "1.0", "1.0"],
  ["adipose", "Mô mỡ", "1.0", "1.0", fat],
  ["brain", "Não", "1.4", "1.4", { source: "allen" }],
  ["placenta-full-term", "Nhau thai đủ tháng", "1.1", null],
  ["ureter", "Niệu quản", "1.2", "1.2", sided],
  ["main-bronchus", "Phế quản chính", "1.1", "1.1"],
  ["lung", "Phổi", "1.4", "1.4"],
  ["large-intestine", "Ruột già", "1.3", "1.3", { source: "sbu" }],
  ["small-intestine", "Ruột non", "1.2", "1.2"],
  ["larynx", "Thanh quản", "1.1", "1.1"],
  ["kidney", "Thận", "1.3", "1.3", sided],
  ["heart", "Tim", "1.3", "1.3"],
  ["pancreas", "Tuỵ", "1.3", "1.3"],
  ["spinal-cord", "Tuỷ sống", "1.1", "1.1"],
  ["prostate", "Tuyến tiền liệt", null, "1.2"],
  ["thymus", "Tuyến ức", "1.3", "1.3"],
  ["mammary-gland", "Tuyến vú", "1.1", null, sided],
  ["uterus", "Tử cung", "1.2", null],
  ["fallopian-tube", "Vòi trứng", "1.2", null, sided],
  ["pelvis", "Xương chậu", "1.3", "1.3", skeleton],
  ["sternum", "Xương ức", "1.0", null, skeleton],
];

/**
 * The id spells the side out while the file's name has one letter, so both forms are kept. The
 * Vietnamese word follows the name, the English one precedes it.
 */
const sides = [
  { id: "-right", file: "-r", en: "Right ", vi: " phải" },
  { id: "-left", file: "-l", en: "Left ", vi: " trái" },
];
/**
 * One side with nothing to add, so that `modelsOf` treats both kinds of organ alike and gives one
 * model here.
 */
const unsided = [{ id: "", file: "", en: "", vi: "" }];

/**
 * Built once, when the module loads: all female models, then all male ones, each in the order of
 * the rows. `modelsOf` may stand below because functions are hoisted, but `rows`, `sides` and
 * `unsided` must be defined above.
 */
export const referenceOrgans: readonly ReferenceOrgan[] = (["female", "male"] as const).flatMap(
  sex => rows.flatMap(row => modelsOf(row, sex)),
);

function modelsOf([words, name, female, male, more = {}]: Row, sex: Sex): ReferenceOrgan[] {
  const { layer = "organ", source = "vh" } = more;
  const number = sex === "female" ? female : male;
  // No version means no model for that sex: the ovary gives two female models and no male one.
  if (!number) return [];
  return (more.sided ? sides : unsided).map(side => {
    const [id, version] = [`${words}-${sex}${side.id}`, `v${number}`];
    // For the left kidney of a woman the file is "3d-vh-f-kidney-l.glb", in the folder of its id
    // and version.
    const path = `/digital-objects/ref-organ/${id}/${version}/assets/3d-${source}-${sex[0]}-${words}${side.file}.glb`;
    return {
      id,
      sex,
      label: side.en + words.replaceAll("-", " "),
      labelVi: name + side.vi,
      layer,
      version,
      bundled: id === "heart-male",
      path,
    };
  });
}
