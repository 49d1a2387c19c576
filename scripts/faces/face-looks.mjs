/** How a face is built, by art style. Lengths are pixels of a picture of 512. */
export const styles = {
  realistic_3d: {
    width: 104, top: 128, chin: 382, chinWidth: 46, cheek: 62, eyes: { y: 262, apart: 47, width: 28, height: 14, iris: 13.5, tall: 1, lash: 3.8 },
    brow: { y: 230, width: 31, weight: 6.5 }, nose: { y: 316, width: 15, kind: "soft" }, mouth: { y: 344, width: 29, lips: 1 }, shade: 1, line: 0, blush: 0.16,
  },
  anime_3d: {
    width: 110, top: 126, chin: 370, chinWidth: 34, cheek: 56, eyes: { y: 276, apart: 53, width: 31, height: 25, iris: 23.5, tall: 1.24, lash: 6.5, smiles: true },
    brow: { y: 228, width: 28, weight: 5.5 }, nose: { y: 322, width: 5, kind: "dot" }, mouth: { y: 341, width: 23, lips: 0.25 }, shade: 0.8, line: 0, blush: 0.26,
  },
  cartoon_3d: {
    width: 118, top: 124, chin: 378, chinWidth: 58, cheek: 64, eyes: { y: 266, apart: 50, width: 29, height: 21, iris: 17.5, tall: 1.16, lash: 5 },
    brow: { y: 216, width: 33, weight: 8 }, nose: { y: 312, width: 14, kind: "button" }, mouth: { y: 344, width: 33, lips: 0.4 }, shade: 1, line: 0, blush: 0.24,
  },
  cute_2d: {
    width: 132, top: 122, chin: 372, chinWidth: 84, cheek: 74, eyes: { y: 284, apart: 61, width: 22, height: 25, iris: 22, tall: 1.3, lash: 5.5, smiles: true },
    brow: { y: 232, width: 22, weight: 5 }, nose: { y: 316, width: 3, kind: "none" }, mouth: { y: 329, width: 20, lips: 0 }, shade: 0.35, line: 5, blush: 0.5,
  },
};

/** Who has the face: colours, hair and what is worn with it. */
export const characters = {
  realistic_3d: { style: "realistic_3d", primary: "#ef4444", secondary: "#fde68a", eye: "#7c5a3a", skin: "#f3cbb2", hair: "#3b2a24", hairStyle: "long_waves", accessory: "none" },
  anime_3d: { style: "anime_3d", primary: "#8b5cf6", secondary: "#fde68a", eye: "#8b5cf6", skin: "#fde4d6", hair: "#4c3a78", hairStyle: "bob_cut", accessory: "none" },
  cartoon_3d: { style: "cartoon_3d", primary: "#10b981", secondary: "#fde68a", eye: "#3f8f5f", skin: "#f6c7a4", hair: "#a8522a", hairStyle: "short_tousled", accessory: "none" },
  cute_2d: { style: "cute_2d", primary: "#f472b6", secondary: "#fde68a", eye: "#5b3a3a", skin: "#ffe6d8", hair: "#f2a9a0", hairStyle: "buns", accessory: "none" },
  orsela_cyber: { style: "anime_3d", primary: "#ef4444", secondary: "#fde68a", eye: "#e0a93c", skin: "#fde2d2", hair: "#18181b", hairStyle: "long_waves", accessory: "headset" },
  gamer_valkyrie: { style: "anime_3d", primary: "#8b5cf6", secondary: "#06b6d4", eye: "#38bdf8", skin: "#fce7f3", hair: "#c084fc", hairStyle: "twin_tails", accessory: "visor" },
  coder_matrix: { style: "anime_3d", primary: "#3b82f6", secondary: "#10b981", eye: "#60a5fa", skin: "#ffedd5", hair: "#1e293b", hairStyle: "bob_cut", accessory: "glasses" },
  wealth_oracle: { style: "anime_3d", primary: "#f59e0b", secondary: "#10b981", eye: "#d99a16", skin: "#fbe3c4", hair: "#451a03", hairStyle: "sleek_high", accessory: "crown" },
  guardian_halo: { style: "anime_3d", primary: "#14b8a6", secondary: "#38bdf8", eye: "#2bb5a6", skin: "#ffe4e6", hair: "#31102f", hairStyle: "long_waves", accessory: "halo" },
  vyra_orb: { style: "orb", primary: "#ef4444", secondary: "#fde68a", eye: "#ffffff" },
  "3d_hologram": { style: "anime_3d", primary: "#06b6d4", secondary: "#8b5cf6", eye: "#22d3ee", skin: "#cffafe", hair: "#0891b2", hairStyle: "hologram_flow", accessory: "sphere" },
};

/** What an expression does: lids from 0 (closed) to 1, brows up or down, and the mouth. */
export const expressions = {
  neutral: { lids: 1, brows: 0, tilt: 0, mouth: "smile" },
  blink: { lids: 0, brows: -1, tilt: 0, mouth: "smile" },
  happy: { lids: 0.72, brows: 5, tilt: 0, mouth: "laugh", cheeks: 1 },
  pout: { lids: 0.86, brows: -3, tilt: 7, mouth: "pout" },
  talk_small: { lids: 1, brows: 1, tilt: 0, mouth: "small" },
  talking: { lids: 0.96, brows: 3, tilt: 0, mouth: "wide" },
};
