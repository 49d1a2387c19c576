/*
 * Feeds a table of machines to adviseLocalModelForHardware and compares the model and headline
 * that come back.
 */
import { expect, it } from "vitest";
import { adviseLocalModelForHardware } from "./hardware-advice.ts";

// The rows sit close to the limits: 8GB of VRAM suffices beside 12GB of RAM, while 7GB and 15GB
// miss both limits by one.
it.each([
  [{ ramGb: 16 }, "qwen2.5-coder:7b", "Local AI Ready (Integrated Graphics · 16GB RAM) — $0 Everyday Co-Pilot"],
  [{ ramGb: 8, estimatedVramGb: 20 }, "qwen2.5-coder:14b", "Workstation GPU Ready (20GB GPU) — Run Top-Tier Local AI at $0/mo"],
  [{ ramGb: 12, estimatedVramGb: 8, gpuName: " RTX 4060 " }, "qwen2.5-coder:7b", "Local AI Ready (RTX 4060 · 12GB RAM) — $0 Everyday Co-Pilot"],
  [{ ramGb: 15, estimatedVramGb: 7 }, "none", "Lightweight PC Detected (15GB RAM) — Cloud / BYOK Recommended"],
  [{ ramGb: 64, fastMemoryGb: 0 }, "qwen2.5-coder:7b", "Local AI Ready (64GB RAM) — $0 Everyday Co-Pilot"],
  [{ ramGb: -4 }, "none", "Lightweight PC Detected (0GB RAM) — Cloud / BYOK Recommended"],
])("advises %o", (hardware, recommendedLocalModel, headline) => {
  expect(adviseLocalModelForHardware(hardware)).toMatchObject({ recommendedLocalModel, headline });
});
