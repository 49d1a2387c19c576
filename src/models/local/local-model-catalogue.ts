/** A model that the owner can choose from the list. */
export interface LocalModelCatalogEntry {
  /** The name under which Ollama has it. */
  id: string;
  name: string;
  paramsBadge: string;
  /**
   * Kept by hand beside the name test in isMultimodalModel, so a new entry has to agree with both.
   */
  isMultimodal: boolean;
  /** Only a part of it works on each word, so it runs from system memory as well. */
  isSparseMoe: boolean;
  /**
   * Text for display, with its unit and a "~", so it can't be used to reckon free space.
   */
  downloadSize: string;
  minRamGb: number;
  /**
   * Can be far below the download size: the sparse 30B entry takes about 20 GB on disk but names 8
   * here, with 24 for system memory.
   */
  recommendedVramGb: number;
  bestFor: string;
  description: string;
}

/**
 * A choice to offer, not a limit. The two tests below go by the name alone, so they also judge
 * models that aren't listed here.
 */
export const localModelCatalogue: readonly LocalModelCatalogEntry[] = [
  {
    id: "gemma4:e4b-it-qat", name: "Gemma 4 E4B", paramsBadge: "E4B", isMultimodal: true, isSparseMoe: false,
    downloadSize: "~6 GB", minRamGb: 16, recommendedVramGb: 8,
    bestFor: "Everyday work on a workstation",
    description: "Reads text and pictures, and answers quickly on a graphics card of its size.",
  },
  {
    id: "gemma4:e2b", name: "Gemma 4 E2B", paramsBadge: "E2B", isMultimodal: true, isSparseMoe: false,
    downloadSize: "~5 GB", minRamGb: 12, recommendedVramGb: 6,
    bestFor: "Pictures on a standard PC",
    description: "The smaller Gemma 4, for screenshots and video frames.",
  },
  {
    id: "qwen3.5:4b", name: "Qwen 3.5 4B", paramsBadge: "4B", isMultimodal: true, isSparseMoe: false,
    downloadSize: "~3.4 GB", minRamGb: 10, recommendedVramGb: 6,
    bestFor: "Everyday work on a standard PC",
    description: "A small all-rounder for chat, notes and short plans.",
  },
  {
    id: "qwen3.5:9b", name: "Qwen 3.5 9B", paramsBadge: "9B", isMultimodal: true, isSparseMoe: false,
    downloadSize: "~6.6 GB", minRamGb: 16, recommendedVramGb: 14,
    bestFor: "Code in a repository",
    description: "Holds several files in mind, if the graphics card has the memory.",
  },
  {
    id: "qwen3-vl:2b", name: "Qwen 3 VL 2B", paramsBadge: "2B", isMultimodal: true, isSparseMoe: false,
    downloadSize: "~1.9 GB", minRamGb: 4, recommendedVramGb: 2,
    bestFor: "Older computers",
    description: "Reads text and pictures in very little memory.",
  },
  {
    id: "qwen3-vl:30b-a3b-instruct", name: "Qwen 3 VL 30B", paramsBadge: "30B · 3B active", isMultimodal: true, isSparseMoe: true,
    downloadSize: "~20 GB", minRamGb: 24, recommendedVramGb: 8,
    bestFor: "Long drafts in the background",
    description: "The most knowing model here. It needs much system memory, but no large graphics card.",
  },
  {
    id: "qwen2.5-coder:1.5b", name: "Qwen 2.5 Coder 1.5B", paramsBadge: "1.5B", isMultimodal: false, isSparseMoe: false,
    downloadSize: "~1 GB", minRamGb: 4, recommendedVramGb: 2,
    bestFor: "Small code edits on older computers",
    description: "Completes and mends single functions.",
  },
  {
    id: "qwen2.5-coder:7b", name: "Qwen 2.5 Coder 7B", paramsBadge: "7B", isMultimodal: false, isSparseMoe: false,
    downloadSize: "~4.7 GB", minRamGb: 12, recommendedVramGb: 8,
    bestFor: "Code edits at no cost",
    description: "A reliable coder for single files.",
  },
  {
    id: "qwen2.5-coder:14b", name: "Qwen 2.5 Coder 14B", paramsBadge: "14B", isMultimodal: false, isSparseMoe: false,
    downloadSize: "~9 GB", minRamGb: 24, recommendedVramGb: 16,
    bestFor: "Larger code changes",
    description: "The strongest coder here, for a graphics card with much memory.",
  },
];

/** Names such as "30b-a3b" say how much of the model is at work at a time. */
export function isSparseMoeModel(modelId: string): boolean {
  // A match decides more than a label: on this machine such a model is meant for the llama.cpp
  // engine instead of Ollama. "qwen3-vl:30b-a3b-instruct" matches by its pattern of sizes, while
  // "qwen3:30b" and "gpt-oss" don't show it in their names and are listed one by one.
  // "gemma4:e4b-it-qat" doesn't match.
  return /\d+b-a\d+(\.\d+)?b|mixtral|\bmoe\b|gpt-oss|qwen3(-coder)?:30b|llama4/i.test(modelId);
}

/** Whether the model reads pictures. */
export function isMultimodalModel(modelId: string): boolean {
  // The lookahead leaves out the Gemma 3 models that are not counted as reading pictures:
  // "gemma3:4b" and "gemma3:12b" match, "gemma3:1b", "gemma3:270m" and "gemma3n:e4b" don't. The
  // optional hyphen takes both "qwen2.5vl" and "qwen3-vl", and "qwen2.5-coder:7b" matches nothing
  // here.
  return /gemma4|gemma3(?!n|:270m|:1b)|qwen3\.5|qwen[\d.]+-?vl|llama4|llava|vision|minicpm-v|moondream|mistral-small3/i.test(modelId);
}
