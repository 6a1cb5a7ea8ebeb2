/** The molecules and the experiments of physics that lessons are built around, by their names. */

export interface Named {
  /**
   * Lowercase words joined by hyphens. The English label and a molecule's file name are derived
   * from it, so changing an id changes those too.
   */
  readonly id: string;
  /**
   * Written by hand in each row, unlike the English label.
   */
  readonly labelVi: string;
  readonly labelEn: string;
}

export interface Molecule extends Named {
  /** Its PubChem identifier. */
  readonly cid: number;
  /**
   * Plain letters and digits, as in "C2H6O", without the subscript characters that the formulas of
   * the experiments use.
   */
  readonly formula: string;
  /**
   * Chosen by hand for each row and not worked out from the formula: methane stands under
   * "inorganic" and ethene under "organic".
   */
  readonly group: "inorganic" | "organic" | "drug";
  /**
   * A bare name without a folder, such as "water.sdf".
   */
  readonly file: string;
}

export interface PhysicsExperiment extends Named {
  /** The formula that governs it. */
  readonly topic: string;
  readonly group: "mechanics" | "waves" | "em" | "astro";
  /**
   * In the order in which the row writes them. A part's id is unique only within its experiment:
   * "field-lines" occurs in several, and its Vietnamese label differs between magnets and charges.
   */
  readonly parts: readonly Named[];
}

/** The English name is the id's words. */
function named(id: string, labelVi: string): Named {
  // Every hyphen becomes a blank and only the first letter is raised: "carbon-dioxide" gives
  // "Carbon dioxide", and "newtons-cradle" gives "Newtons cradle". An id whose English name needs
  // an apostrophe, a real hyphen or a second capital cannot get it this way.
  return {
    id,
    labelVi,
    labelEn: id.replaceAll("-", " ").replace(/^./, first => first.toUpperCase()),
  };
}

/**
 * The group comes first so that the rows of the table line up by it. The id and the Vietnamese
 * label are both strings, so the compiler does not notice if they, or the formula, change places.
 */
function molecule(
  group: Molecule["group"],
  id: string,
  cid: number,
  formula: string,
  labelVi: string,
): Molecule {
  // The file follows from the id: "acetic-acid" expects "acetic-acid.sdf". A new row therefore
  // needs a model file of exactly that name.
  return { ...named(id, labelVi), cid, formula, group, file: `${id}.sdf` };
}

/**
 * The keys of `parts` are ids and the values are Vietnamese labels, so one experiment cannot have
 * two parts with the same id.
 */
function experiment(
  group: PhysicsExperiment["group"],
  id: string,
  labelVi: string,
  topic: string,
  parts: Record<string, string>,
): PhysicsExperiment {
  // Object.entries gives pairs of id and label, which are spread into the two parameters of named:
  // ["field-lines", "Đường sức từ"] becomes a part labelled "Field lines" in English. The order
  // written is kept as long as no key looks like a whole number, because JavaScript puts such keys
  // first.
  return {
    ...named(id, labelVi),
    topic,
    group,
    parts: Object.entries(parts).map(part => named(...part)),
  };
}

/**
 * Rows of a group stand together, and no id occurs twice, which also keeps the file names apart.
 * Nothing here compares the identifier with the formula, so a new row must have both right.
 */
export const molecules: readonly Molecule[] = [
  molecule("inorganic", "water", 962, "H2O", "Nước"),
  molecule("inorganic", "ammonia", 222, "NH3", "Amoniac"),
  molecule("inorganic", "carbon-dioxide", 280, "CO2", "Cacbon đioxit"),
  molecule("inorganic", "methane", 297, "CH4", "Metan"),
  molecule("inorganic", "oxygen", 977, "O2", "Oxi"),
  molecule("inorganic", "nitrogen", 947, "N2", "Nitơ"),
  molecule("inorganic", "hydrogen-chloride", 313, "HCl", "Hiđro clorua"),
  molecule("inorganic", "hydrogen-sulfide", 402, "H2S", "Hiđro sunfua"),
  molecule("inorganic", "ozone", 24823, "O3", "Ozon"),
  molecule("inorganic", "hydrogen-peroxide", 784, "H2O2", "Hiđro peoxit"),
  molecule("organic", "ethanol", 702, "C2H6O", "Etanol"),
  molecule("organic", "benzene", 241, "C6H6", "Benzen"),
  molecule("organic", "acetic-acid", 176, "C2H4O2", "Axit axetic"),
  molecule("organic", "glucose", 5793, "C6H12O6", "Glucozơ"),
  molecule("organic", "ethene", 6325, "C2H4", "Etilen"),
  molecule("organic", "ethyne", 6326, "C2H2", "Axetilen"),
  molecule("organic", "propane", 6334, "C3H8", "Propan"),
  molecule("organic", "methanol", 887, "CH4O", "Metanol"),
  molecule("organic", "formaldehyde", 712, "CH2O", "Fomanđehit"),
  molecule("organic", "acetone", 180, "C3H6O", "Axeton"),
  molecule("organic", "phenol", 996, "C6H6O", "Phenol"),
  molecule("organic", "toluene", 1140, "C7H8", "Toluen"),
  molecule("organic", "glycine", 750, "C2H5NO2", "Glyxin"),
  molecule("organic", "cyclohexane", 8078, "C6H12", "Xiclohexan"),
  molecule("drug", "caffeine", 2519, "C8H10N4O2", "Cafein"),
  molecule("drug", "aspirin", 2244, "C9H8O4", "Aspirin"),
  molecule("drug", "urea", 1176, "CH4N2O", "Urê"),
  molecule("drug", "paracetamol", 1983, "C8H9NO2", "Paracetamol"),
  molecule("drug", "ibuprofen", 3672, "C13H18O2", "Ibuprofen"),
  molecule("drug", "ascorbic-acid", 54670067, "C6H8O6", "Vitamin C"),
];

// biome-ignore format: an experiment a line
export const physicsExperiments: readonly PhysicsExperiment[] = [
  experiment("mechanics", "pendulum", "Con lắc đơn", "T = 2π√(l/g)", { pivot: "Điểm treo", string: "Dây", bob: "Quả nặng" }),
  experiment("mechanics", "spring-mass", "Con lắc lò xo", "T = 2π√(m/k)", { spring: "Lò xo", mass: "Vật nặng" }),
  experiment("mechanics", "incline", "Mặt phẳng nghiêng", "a = g(sin α − μ cos α)", { plane: "Mặt nghiêng", block: "Vật trượt" }),
  experiment("mechanics", "pulley", "Ròng rọc", "F = P/n", { wheel: "Bánh xe", rope: "Dây", load: "Vật nặng" }),
  experiment("mechanics", "atwood", "Máy Atwood", "a = g(m₁ − m₂)/(m₁ + m₂)", { pulley: "Ròng rọc", masses: "Hai vật nặng" }),
  experiment("mechanics", "lever", "Đòn bẩy", "F₁d₁ = F₂d₂", { fulcrum: "Điểm tựa", beam: "Thanh đòn" }),
  experiment("mechanics", "newtons-cradle", "Con lắc Newton", "m₁v₁ + m₂v₂ = m₁v₁′ + m₂v₂′", { frame: "Khung", balls: "Các viên bi" }),
  experiment("mechanics", "projectile", "Ném xiên", "L = v₀² sin 2α / g", { launcher: "Bệ phóng", trajectory: "Quỹ đạo" }),
  experiment("waves", "transverse-wave", "Sóng ngang", "v = λf", { source: "Nguồn sóng", medium: "Môi trường" }),
  experiment("waves", "prism", "Lăng kính", "n₁ sin i = n₂ sin r", { prism: "Lăng kính", ray: "Tia sáng" }),
  experiment("waves", "lens", "Thấu kính", "1/f = 1/d + 1/d′", { lens: "Thấu kính", object: "Vật", image: "Ảnh" }),
  experiment("em", "bar-magnet", "Nam châm thẳng", "∇·B = 0", { poles: "Hai cực", "field-lines": "Đường sức từ" }),
  experiment("em", "horseshoe-magnet", "Nam châm chữ U", "F = BIl sin α", { poles: "Hai cực", "field-lines": "Đường sức từ" }),
  experiment("em", "solenoid", "Ống dây", "B = μ₀nI", { coil: "Cuộn dây", "field-lines": "Đường sức từ" }),
  experiment("em", "two-charges", "Hai điện tích", "F = k|q₁q₂|/r²", { charges: "Điện tích", "field-lines": "Đường sức điện" }),
  experiment("astro", "solar-system", "Hệ Mặt Trời", "T² ∝ a³", { sun: "Mặt Trời", planets: "Các hành tinh" }),
  experiment("astro", "earth-moon", "Trái Đất và Mặt Trăng", "F = Gm₁m₂/r²", { earth: "Trái Đất", moon: "Mặt Trăng" }),
  experiment("astro", "gyroscope", "Con quay hồi chuyển", "Ω = mgr/(Iω)", { rotor: "Đĩa quay", axis: "Trục" }),
];
