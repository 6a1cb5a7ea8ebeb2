/** What authors write in LaTeX beyond the commands that `equations/latex.ts` writes itself. */

const table = (text: string): ReadonlyMap<string, string> =>
  new Map(
    text
      .trim()
      .split(/\s+/)
      .map(entry => {
        const [name = "", shown = ""] = entry.split("=");
        return [`\\${name}`, shown];
      }),
  );

export const moreSymbols: ReadonlyMap<string, string> = new Map([
  ...table(`
    leq=≤ geq=≥ neq=≠ leqslant=⩽ geqslant=⩾ ll=≪ gg=≫ prec=≺ succ=≻ cong=≅ simeq=≃ asymp=≍ doteq=≐ triangleq=≜
    mid=∣ nmid=∤ nparallel=∦ ni=∋ nexists=∄ setminus=∖ smallsetminus=∖ varnothing=∅ subsetneq=⊊ supsetneq=⊋
    nsubseteq=⊈ nsupseteq=⊉ land=∧ lor=∨ lnot=¬ oplus=⊕ ominus=⊖ otimes=⊗ odot=⊙ models=⊨ vdash=⊢ top=⊤ bot=⊥
    rightarrow=→ gets=← longrightarrow=⟶ longleftarrow=⟵ longleftrightarrow=⟷ implies=⇒ impliedby=⇐ iff=⇔
    Longrightarrow=⟹ Longleftarrow=⟸ Longleftrightarrow=⟺ mapsto=↦ longmapsto=⟼ nrightarrow=↛ nRightarrow=⇏
    uparrow=↑ downarrow=↓ updownarrow=↕ Uparrow=⇑ Downarrow=⇓ Updownarrow=⇕ nearrow=↗ searrow=↘ nwarrow=↖ swarrow=↙
    rightleftharpoons=⇌ leftrightharpoons=⇋ rightleftarrows=⇄ rightharpoonup=⇀ leftharpoonup=↼ hookrightarrow=↪
    triangle=△ bigtriangleup=△ square=□ Box=□ blacksquare=■ lozenge=◊ diamond=⋄ bigcirc=○ measuredangle=∡
    sphericalangle=∢ checkmark=✓ dots=… dotsc=… dotso=… dotsb=⋯ dotsm=⋯ varrho=ϱ varsigma=ς varpi=ϖ omicron=ο
    varepsilon=ε lbrace={ rbrace=} lbrack=[ rbrack=] lvert=| rvert=| vert=| lVert=‖ rVert=‖ Vert=‖ |=‖
    langle=⟨ rangle=⟩ lfloor=⌊ rfloor=⌋ lceil=⌈ rceil=⌉ colon=: backslash=\\ slash=/ dagger=† S=§ euro=€ lt=< gt=> frown=⌢
  `),
  ["\\quad", "\u2003"],
  ["\\qquad", "\u2003\u2003"],
  ["\\\\", " "],
  ["~", "\u00a0"],
  ["'", "′"],
]);

/** Over one letter or over several. */
export const moreAccents = table(
  "widehat=\u0302 widetilde=\u0303 overrightarrow=\u20d7 overleftarrow=\u20d6 overleftrightarrow=\u20e1 dddot=\u20db mathring=\u030a",
);

export const moreGroups = table("overparen=⏜ overarc=⏜ wideparen=⏜ underparen=⏝");

/** Arrows that carry a text. */
export const labelledArrows = table(`
  xrightarrow=⟶ xleftarrow=⟵ xleftrightarrow=⟷ xRightarrow=⟹ xLeftarrow=⟸ xLeftrightarrow=⟺
  xrightleftharpoons=⇌ xleftrightharpoons=⇋ xmapsto=⟼
`);

/** The delimiters that have other names too. */
export const moreDelimiters = table(`
  lbrace={ rbrace=} lbrack=[ rbrack=] lvert=| rvert=| vert=| lVert=‖ rVert=‖ Vert=‖ backslash=\\ uparrow=↑ downarrow=↓
`);

/** Environments whose rows stand in no brackets of their own. */
export const openEnvironments =
  "matrix smallmatrix array aligned align alignedat gathered gather split eqnarray equation".split(
    " ",
  );

/** They only say how large, how near or where something stands. */
export const silentCommands: ReadonlySet<string> = new Set(
  `! displaystyle textstyle scriptstyle scriptscriptstyle limits nolimits nonumber notag hline middle rm bf it big Big bigg Bigg
   bigl bigr Bigl Bigr biggl biggr Biggl Biggr bigm Bigm`
    .split(/\s+/)
    .map(name => `\\${name}`),
);

export const moreFunctions: readonly string[] =
  "tg cotg arccot arcctg arctg sgn lcm Pr hom limsup liminf".split(" ");

/** How letters are set, in the words of Office Math. */
export const letterStyles = table(
  "mathrm=p mathsf=p mathnormal=i mathit=i mathbf=b boldsymbol=bi bm=bi",
);

/** Capitals from the first one on, but for those that have a place of their own. */
const capitals = (first: number, own: string) => (letter: string) =>
  new RegExp(`${letter}(.)`, "u").exec(own)?.[1] ??
  String.fromCodePoint(first + letter.charCodeAt(0) - 65);
const script = capitals(0x1d49c, "BℬEℰFℱHℋIℐLℒMℳRℛ");

export const alphabets: ReadonlyMap<string, (capital: string) => string> = new Map([
  ["\\mathbb", capitals(0x1d538, "CℂHℍNℕPℙQℚRℝZℤ")],
  ["\\mathcal", script],
  ["\\mathscr", script],
]);
