/*
 * Runs whole engines from `createVoiceEngine` to check three things: the mood read from the
 * owner's words, the completing of a bot's voice profile, and the choice of hardware tier. The
 * tier cases replace the device's spec and the shell bridge, which the hook after each test
 * undoes.
 */
import { afterEach, expect, it, vi } from "vitest";
import { deviceSpecMonitor, type DeviceSpec } from "#models/local/device-spec-monitor.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { createVoiceEngine } from "../voice-parts.ts";

afterEach(() => {
  setShellBridge(null);
  vi.restoreAllMocks();
});

it("hears how the owner feels, unless it is told", () => {
  const engine = createVoiceEngine();
  // One engine serves the three calls, so a mood that one call sets is still there for the next.
  const said = (liveInterimText: string, patch = {}) => {
    engine.emitStatus({ liveInterimText, ...patch });
    const { userFrustrated, activeEmotion } = engine.getStatus();
    return [userFrustrated, activeEmotion];
  };
  // Words of both moods stand here, and the upset one wins.
  expect(said("Thanks, but it is broken")).toEqual([true, "empathetic"]);
  // "Wrongly" is not the whole word "wrong", so no mood is found and the earlier one stays.
  expect(said("Wrongly placed")).toEqual([true, "empathetic"]);
  // The thanks clear the frustration, but the emotion in the patch holds over the one that thanks
  // would bring.
  expect(said("Thank you", { activeEmotion: "calm" })).toEqual([false, "calm"]);
});

it("makes a bot's voice whole, and forgets what the turn has fixed", () => {
  const engine = createVoiceEngine();
  engine.lockedTurnKokoroVoice = "am_puck";
  engine.setActiveBotVoiceProfile({ engine: "openai", basePitch: 0 }, "bot");
  expect(engine.activeBotVoiceProfile).toEqual({ engine: "gemini", geminiVoiceName: "Aoede", kokoroVoiceId: "af_heart", basePitch: 0, baseRate: 1 });
  expect([engine.activeBotId, engine.lockedTurnKokoroVoice]).toEqual(["bot", null]);
});

const desktop = { isMobileOrTablet: false };
const phone = { isMobileOrTablet: true };

it.each([
  [desktop, 16, 8, { canRunLocalNeural: true, hardwareTier: "tier3_desktop_q8", recommendedTier: "ultra_fp32", precision: "fp32" }],
  [desktop, 8, 4, { canRunLocalNeural: true, recommendedTier: "high_q8", precision: "q8" }],
  [desktop, 3, 4, { canRunLocalNeural: false, recommendedTier: "cloud_live_fallback", precision: "q8" }],
  [phone, 8, 8, { canRunLocalNeural: false, hardwareTier: "tier2_flagship_mobile", installedPackLabel: "Gemini 3.8 HD Active (92 MB Q8 Offline Pack Ready)" }],
  [phone, 6, 8, { canRunLocalNeural: false, hardwareTier: "tier1_lite_mobile" }],
])("knows what the local voice can do on %j with %i GB and %i cores", async (kind, totalMemoryGb, cpuCores, expected) => {
  // One core and 0 GB differ from every row, so the expected numbers can come only from the
  // bridge.
  vi.spyOn(deviceSpecMonitor, "getSpec").mockReturnValue({ ...kind, deviceModel: "Machine", cpuCores: 1, ramGb: 0 } as DeviceSpec);
  const getVoiceHardwareProfile = async () => ({ totalMemoryGb, cpuCores, cpuModel: "", freeMemoryGb: 1 });
  setShellBridge({ getVoiceHardwareProfile } as Partial<ShellBridge> as ShellBridge);
  const engine = createVoiceEngine();
  expect(await engine.assessHardwareCapability()).toMatchObject({ ...expected, checked: true, totalMemoryGb, cpuCores });
  expect(engine.getStatus().hardwareProfile).toBe(engine.hardwareProfile);
});
