/*
 * Holds the fixed contents of the cards: hardware tiers, ready-made setups and the kinds of work a
 * model can be pinned to. The components map over these tables in the order given, so that order
 * is what the owner sees. Sizes and memory notes are mostly display text; the logic reads just the
 * ids, the tier number, the minimum memory, the pins and the fallbacks.
 */
import type { RolePins } from "#models/local/host-profile.ts";
import type { HostTier } from "#models/local/host-tiers.ts";

export interface HardwareTierEntry {
  /**
   * Compared with the tier id in the host profile to mark the owner's machine, and also the key of
   * the list item, so it must be unique.
   */
  tierId: HostTier["tierId"];
  /**
   * Decides whether the tier has a model: from 2 upwards the card can be chosen.
   */
  tierNumber: HostTier["tierNumber"];
  shortTitle: string;
  /**
   * Display text only. The machine's tier comes from the host profile and is not worked out from
   * this range.
   */
  ramSpec: string;
  targetDevices: string;
  /**
   * A model id from tier 2 upwards; below that it is words to show. Changing a tier number without
   * this field would offer those words as a model.
   */
  defaultModel: string;
}

/**
 * Runs from the strongest class down to the weakest.
 */
export const hardwareTiers: readonly HardwareTierEntry[] = [
  {
    tierId: "tier4_workstation_host", tierNumber: 4, shortTitle: "Workstation",
    ramSpec: "16 GB and more, 8 threads", targetDevices: "Desktop PCs, gaming laptops", defaultModel: "gemma4:e4b-it-qat",
  },
  {
    tierId: "tier3_standard_pc", tierNumber: 3, shortTitle: "Standard PC",
    ramSpec: "10 to 16 GB", targetDevices: "Office PCs, light laptops", defaultModel: "qwen3.5:4b",
  },
  {
    tierId: "tier2_legacy_pc", tierNumber: 2, shortTitle: "Older PC",
    ramSpec: "6 to 8 GB", targetDevices: "Older PCs and laptops", defaultModel: "qwen3-vl:2b",
  },
  {
    tierId: "tier1_mobile_gateway", tierNumber: 1, shortTitle: "Phone or tablet",
    ramSpec: "Any", targetDevices: "Ask your PC or the cloud", defaultModel: "no local model",
  },
  {
    tierId: "tier0_web_embed", tierNumber: 0, shortTitle: "Website chat",
    ramSpec: "Any", targetDevices: "Visitors of your website", defaultModel: "no local model",
  },
];

export interface RecommendedSetup {
  key: string;
  /**
   * The model that the card installs and activates. The card is left out when this model is
   * offered higher up, whatever its pins say.
   */
  modelId: string;
  title: string;
  subtitle: string;
  /**
   * In GB and compared with the machine's memory, unlike downloadSize and vramNote, which are only
   * shown.
   */
  minRamGb: number;
  downloadSize: string;
  vramNote: string;
  /**
   * Each text is also the key of its pill, so a card must not repeat one.
   */
  badges: readonly string[];
  summary: string;
  /**
   * Handed over along with the model. The pins needn't name modelId: the text-only coder leaves
   * pictures to "qwen3-vl:2b", and the largest setup gives the short steps to "gemma4:e4b-it-qat".
   */
  rolePins: RolePins;
}

/**
 * When a model id changes here, change it in the pins of the same setup too, because nothing ties
 * the two together.
 */
export const recommendedSetups: readonly RecommendedSetup[] = [
  {
    key: "everyday", modelId: "gemma4:e4b-it-qat", title: "Everyday co-pilot", subtitle: "One model for all work",
    minRamGb: 16, downloadSize: "~6 GB", vramNote: "8 GB VRAM", badges: ["Text & pictures", "All-round"],
    summary: "Reads pages and pictures, writes and codes. It stays in memory, so every step begins at once.",
    rolePins: {
      dailyResidentModel: "gemma4:e4b-it-qat", visionVideoModel: "gemma4:e4b-it-qat",
      codingRepoModel: "gemma4:e4b-it-qat", sparseMoeSeederModel: "qwen3-vl:30b-a3b-instruct",
    },
  },
  {
    key: "coding", modelId: "qwen2.5-coder:7b", title: "Code first", subtitle: "For work on your repositories",
    minRamGb: 12, downloadSize: "~4.7 GB", vramNote: "8 GB VRAM", badges: ["Code", "Text only"],
    summary: "A reliable coder for single files. It sees no pictures.",
    rolePins: {
      dailyResidentModel: "qwen2.5-coder:7b", visionVideoModel: "qwen3-vl:2b",
      codingRepoModel: "qwen2.5-coder:7b", sparseMoeSeederModel: "qwen2.5-coder:7b",
    },
  },
  {
    key: "light", modelId: "qwen3.5:4b", title: "Light and able", subtitle: "For laptops and office PCs",
    minRamGb: 10, downloadSize: "~3.4 GB", vramNote: "6 GB VRAM", badges: ["Text & pictures"],
    summary: "Chat, notes and short plans beside your other programs.",
    rolePins: {
      dailyResidentModel: "qwen3.5:4b", visionVideoModel: "qwen3.5:4b",
      codingRepoModel: "qwen3.5:4b", sparseMoeSeederModel: "qwen3.5:4b",
    },
  },
  {
    key: "smallest", modelId: "qwen3-vl:2b", title: "Smallest", subtitle: "For older computers",
    minRamGb: 4, downloadSize: "~1.9 GB", vramNote: "2 GB VRAM", badges: ["Text & pictures"],
    summary: "Simple questions and screenshots. Leave longer tasks to a model in the cloud.",
    rolePins: {
      dailyResidentModel: "qwen3-vl:2b", visionVideoModel: "qwen3-vl:2b",
      codingRepoModel: "qwen2.5-coder:1.5b", sparseMoeSeederModel: "qwen3-vl:2b",
    },
  },
  {
    key: "largest", modelId: "qwen3-vl:30b-a3b-instruct", title: "Most knowing", subtitle: "For much memory and patience",
    minRamGb: 24, downloadSize: "~20 GB", vramNote: "8 GB VRAM", badges: ["Text & pictures", "Sparse MoE"],
    summary: "Runs from system memory, a part of it at a time. Best for long drafts in the background.",
    rolePins: {
      dailyResidentModel: "gemma4:e4b-it-qat", visionVideoModel: "gemma4:e4b-it-qat",
      codingRepoModel: "qwen3-vl:30b-a3b-instruct", sparseMoeSeederModel: "qwen3-vl:30b-a3b-instruct",
    },
  },
];

export interface RolePinEntry {
  /**
   * Must be a field of RolePins, as it is used both to read the present pin and to write the new
   * one.
   */
  key: keyof RolePins;
  label: string;
  hint?: string;
  /** Shown while the host has none. */
  fallback: string;
}

/**
 * The order has an effect beyond the display: when several rows show the same model, only the
 * topmost can offer its download.
 */
export const rolePinEntries: readonly RolePinEntry[] = [
  { key: "dailyResidentModel", label: "Short steps in between", fallback: "gemma4:e4b-it-qat" },
  { key: "visionVideoModel", label: "Pictures and video", hint: "Describes them to a model that takes none.", fallback: "gemma4:e4b-it-qat" },
  { key: "codingRepoModel", label: "Code in a repository", fallback: "qwen3.5:9b" },
  { key: "sparseMoeSeederModel", label: "Long drafts in the background", fallback: "qwen3-vl:30b-a3b-instruct" },
];
