/**
 * Turns the size of a computer into a recommendation: a model to run on it, or the cloud, with the
 * texts to show. Missing or negative sizes first become 0, then an ordered series of tests runs,
 * and the first that holds decides. Nothing is measured or remembered here, so equal input gives
 * equal advice.
 */
export interface LocalModelAdvice {
  canRunLocalLlm: boolean;
  recommendedMode: "local_ollama" | "byok_cloud";
  /** "none" where a model in the cloud serves better. */
  recommendedLocalModel: string;
  headline: string;
  plainEnglishSummary: string;
  estimatedSpeedLabel: string;
}

/**
 * For the two sizes a missing value counts as 0. For fastMemoryGb it doesn't: 0 chooses the
 * cautious advice, a missing value the ordinary tests.
 */
interface Hardware {
  ramGb?: number;
  estimatedVramGb?: number;
  gpuName?: string;
  /** In which models are known to work quickly. 0 where nobody could measure a graphics card: there may be one. */
  fastMemoryGb?: number;
}

/** What this computer can do with models of its own, in the owner's words. */
export function adviseLocalModelForHardware(hardware: Hardware): LocalModelAdvice {
  const ramGb = Math.max(0, hardware.ramGb || 0);
  const vramGb = Math.max(0, hardware.estimatedVramGb || 0);
  const gpu = hardware.gpuName?.trim() || (vramGb >= 4 ? `${vramGb}GB GPU` : "Integrated Graphics");

  // Has to come first: 64GB of RAM without a measured card would otherwise pass the test for 48GB
  // and be promised the 14b model at full speed.
  if (hardware.fastMemoryGb === 0 && ramGb >= 16) {
    return {
      canRunLocalLlm: true,
      recommendedMode: "local_ollama",
      recommendedLocalModel: "qwen2.5-coder:7b",
      headline: `Local AI Ready (${ramGb}GB RAM) — $0 Everyday Co-Pilot`,
      plainEnglishSummary:
        "Models fit into this PC's memory. With a fast graphics card they answer at once; without one, a long task takes minutes.",
      estimatedSpeedLabel: "3–55 tok/sec",
    };
  }
  // Either size suffices, so 20GB of VRAM beside 8GB of RAM gets the larger model.
  if (vramGb >= 20 || ramGb >= 48) {
    return {
      canRunLocalLlm: true,
      recommendedMode: "local_ollama",
      recommendedLocalModel: "qwen2.5-coder:14b",
      headline: `Workstation GPU Ready (${gpu}) — Run Top-Tier Local AI at $0/mo`,
      plainEnglishSummary:
        "Your PC has plenty of VRAM & RAM to run fast local coding, vision, and voice models right on your machine with zero cloud token bills.",
      estimatedSpeedLabel: "45–90 tok/sec (Instant)",
    };
  }
  if (vramGb >= 8 || ramGb >= 16) {
    return {
      canRunLocalLlm: true,
      recommendedMode: "local_ollama",
      recommendedLocalModel: "qwen2.5-coder:7b",
      headline: `Local AI Ready (${gpu} · ${ramGb}GB RAM) — $0 Everyday Co-Pilot`,
      plainEnglishSummary:
        "Great fit for fast 7B–8B local models via Ollama so routine browser actions, chat, and code edits cost $0.00.",
      estimatedSpeedLabel: "25–55 tok/sec (Smooth)",
    };
  }
  // Reached with less than 8GB of VRAM and less than 16GB of RAM.
  return {
    canRunLocalLlm: false,
    recommendedMode: "byok_cloud",
    recommendedLocalModel: "none",
    headline: `Lightweight PC Detected (${ramGb}GB RAM) — Cloud / BYOK Recommended`,
    plainEnglishSummary: "Paste an API key of your own (Gemini, Claude or OpenAI) to keep this PC fast and cool.",
    estimatedSpeedLabel: "Cloud Instant (<1s)",
  };
}
