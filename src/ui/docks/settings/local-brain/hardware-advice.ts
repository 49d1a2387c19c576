export interface LocalModelAdvice {
  canRunLocalLlm: boolean;
  recommendedMode: "local_ollama" | "byok_cloud";
  /** "none" where a model in the cloud serves better. */
  recommendedLocalModel: string;
  headline: string;
  plainEnglishSummary: string;
  estimatedSpeedLabel: string;
}

interface Hardware {
  ramGb?: number;
  estimatedVramGb?: number;
  gpuName?: string;
  /** In which models work quickly. Where it isn't known, they are taken to. */
  fastMemoryGb?: number;
}

/** What this computer can do with models of its own, in the owner's words. */
export function adviseLocalModelForHardware(hardware: Hardware): LocalModelAdvice {
  const ramGb = Math.max(0, hardware.ramGb || 0);
  const vramGb = Math.max(0, hardware.estimatedVramGb || 0);
  const gpu = hardware.gpuName?.trim() || (vramGb >= 4 ? `${vramGb}GB GPU` : "Integrated Graphics");

  if (hardware.fastMemoryGb === 0 && ramGb >= 16) {
    return {
      canRunLocalLlm: true,
      recommendedMode: "local_ollama",
      recommendedLocalModel: "qwen2.5-coder:7b",
      headline: `Local AI Possible (${ramGb}GB RAM, No Fast Graphics Card) — Slow, at $0`,
      plainEnglishSummary:
        "Models fit into this PC's memory, but its processor takes its time: seconds for a short question, minutes for a long task.",
      estimatedSpeedLabel: "3–10 tok/sec (Slow)",
    };
  }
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
  return {
    canRunLocalLlm: false,
    recommendedMode: "byok_cloud",
    recommendedLocalModel: "none",
    headline: `Lightweight PC Detected (${ramGb}GB RAM) — Cloud / BYOK Recommended`,
    plainEnglishSummary: "Paste an API key of your own (Gemini, Claude or OpenAI) to keep this PC fast and cool.",
    estimatedSpeedLabel: "Cloud Instant (<1s)",
  };
}
