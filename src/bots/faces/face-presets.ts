/** A face that comes with the studio. */
export interface FacePreset {
  /**
   * Installing a preset hands this to updateBotFacePreset, and a bot keeps one as its
   * facePresetId. Renaming an id therefore cuts off the bots that already carry it.
   */
  id: string;
  /**
   * Shown to the owner when this preset stands in for a drawing that failed. Its words also count
   * when a description is matched, so "valkyrie" finds the gaming face even though other words
   * come from the prompt.
   */
  name: string;
  styleLabel: string;
  /**
   * The colours are written as "#" and six hex digits throughout the list, but the type is a plain
   * string, so a typing error passes the compiler.
   */
  primaryColor: string;
  secondaryColor: string;
  eyeColor: string;
  skinTone: string;
  hairColor: string;
  /**
   * A plain key rather than a union type: the compiler won't notice a misspelt one. Presets may
   * share a key, as two of them do with "long_waves".
   */
  hairStyle: string;
  /**
   * Not searched when a description is matched: "crown" finds no preset, although one wears it,
   * because neither its name nor its prompt has the word.
   */
  accessory: string;
  /** Finds or draws a portrait of the same kind. */
  defaultSearchPrompt: string;
  /**
   * The fallback in findAndInstallFaceForBot doesn't read this. It passes the preset's id with an
   * empty portrait.
   */
  defaultPortraitUrl: string;
}

/**
 * The order matters: the first entry whose name and search prompt hold all the words wanted is
 * taken. "cyberpunk" alone gives orsela_cyber, though later prompts have it too, while "cyberpunk
 * hacker" gets as far as coder_matrix. Changing a prompt or moving an entry changes which face a
 * description finds.
 */
export const builtInFacePresets: readonly FacePreset[] = [
  {
    id: "vyra_orb", name: "Vyra Orb (Crimson & Gold)", styleLabel: "Acoustic Light Orb",
    primaryColor: "#ef4444", secondaryColor: "#fde68a", eyeColor: "#ffffff", skinTone: "#fde2d2", hairColor: "#18181b",
    hairStyle: "hologram_flow", accessory: "3d_sphere", defaultPortraitUrl: "",
    defaultSearchPrompt: "futuristic acoustic light-field orb, ultra-thin crimson and champagne-gold gyroscopic photon rings, pinpoint brilliant white four-point star core, obsidian background, 8k",
  },
  {
    id: "orsela_cyber", name: "Orsela (Co-Founder)", styleLabel: "3D Cyber Co-Founder Rig",
    primaryColor: "#ef4444", secondaryColor: "#fde68a", eyeColor: "#fde68a", skinTone: "#fde2d2", hairColor: "#18181b",
    hairStyle: "long_waves", accessory: "headset", defaultPortraitUrl: "",
    defaultSearchPrompt: "gorgeous cyberpunk female AI co-founder portrait, warm confident smile, glowing champagne gold eyes, sleek crimson and titanium headset, cinematic studio lighting, masterpiece digital portrait",
  },
  {
    id: "gamer_valkyrie", name: "Valkyrie (Gaming)", styleLabel: "3D Esports Valkyrie Rig",
    primaryColor: "#8b5cf6", secondaryColor: "#06b6d4", eyeColor: "#38bdf8", skinTone: "#fce7f3", hairColor: "#c084fc",
    hairStyle: "twin_tails", accessory: "visor", defaultPortraitUrl: "",
    defaultSearchPrompt: "fierce anime cyberpunk valkyrie gamer girl close up face portrait, silver violet hair, glowing cyan eyes, gaming headset visor, masterpiece art",
  },
  {
    id: "coder_matrix", name: "Architect (Code & QA)", styleLabel: "3D Sci-Fi Hacker Rig",
    primaryColor: "#3b82f6", secondaryColor: "#10b981", eyeColor: "#60a5fa", skinTone: "#ffedd5", hairColor: "#0f172a",
    hairStyle: "bob_cut", accessory: "glasses", defaultPortraitUrl: "",
    defaultSearchPrompt: "stylish cyberpunk female software architect hacker close up face portrait, holographic glasses, neon blue code reflections, sharp eyes, 8k digital art",
  },
  {
    id: "wealth_oracle", name: "Oracle (Trade Sniper)", styleLabel: "3D Executive Quant Rig",
    primaryColor: "#f59e0b", secondaryColor: "#10b981", eyeColor: "#fbbf24", skinTone: "#fef3c7", hairColor: "#451a03",
    hairStyle: "sleek_high", accessory: "crown", defaultPortraitUrl: "",
    defaultSearchPrompt: "sophisticated futuristic Wall Street AI oracle woman close up face portrait, golden eyes, holographic financial data glow, luxury cyber aesthetic, 8k",
  },
  {
    id: "guardian_halo", name: "Guardian (Reception)", styleLabel: "3D Concierge Rig",
    primaryColor: "#14b8a6", secondaryColor: "#38bdf8", eyeColor: "#2dd4bf", skinTone: "#ffe4e6", hairColor: "#31102f",
    hairStyle: "long_waves", accessory: "halo", defaultPortraitUrl: "",
    defaultSearchPrompt: "warm friendly photorealistic female AI executive receptionist close up face portrait, gentle welcoming smile, earpiece headset, soft studio lighting, 8k",
  },
  {
    id: "3d_hologram", name: "Nova (Hologram AI)", styleLabel: "3D Hologram Rig",
    primaryColor: "#06b6d4", secondaryColor: "#8b5cf6", eyeColor: "#67e8f9", skinTone: "#cffafe", hairColor: "#0891b2",
    hairStyle: "hologram_flow", accessory: "3d_sphere", defaultPortraitUrl: "",
    defaultSearchPrompt: "bioluminescent 3D holographic AI goddess, close-up face portrait, glowing cyan and violet neural light, translucent hologram face, 8k",
  },
];
