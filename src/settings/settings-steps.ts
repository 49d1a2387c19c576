import type { StoredSteps } from "#common/stored/stored-steps.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import type { StoredFields } from "./stored-fields.ts";

/** These hold "true" once the step of the same place has run. */
const marks = [
  "vyra_v2_essential_voice_and_full_browser_migrated",
  "vyra_v3_gemini_38_and_local_voice_migrated",
  "vyra_v5_lock_aoede_af_heart_voice",
] as const;

/** Each takes back choices that an older version stored, once: what the owner has chosen since then stands in the same form. */
export const settingsSteps: StoredSteps = {
  "settings/1": once(marks[0], () => ({ speechVerbosity: 2, browserLaunchMode: "always_full", allowHeadlessBackgroundBrowser: false })),
  "settings/2": once(marks[1], ({ activeProvider = "gemini", activeModel }) => {
    // Other providers have a "2.5" in their names too, and a default model of their own.
    const isGemini = activeProvider === "gemini" || activeProvider === "gemini_byok";
    const isOutdated = !activeModel || String(activeModel).includes("2.5");
    return isGemini && isOutdated ? { activeModel: "gemini-3.8-flash" } : {};
  }),
  "settings/3": once(marks[2], () => {
    keyValueStore.remove("daravor_face_voice_map_v1");
    return { ttsEngine: "gemini", geminiVoice: "Aoede", kokoroVoice: "af_heart", botPersonality: "flirty_pro", personality: "flirty_pro" };
  }),
};

function once(mark: string, change: (stored: StoredFields) => StoredFields) {
  return (stored: StoredFields) => (hasRun(mark) ? stored : { ...stored, ...change(stored) });
}

function hasRun(mark: string): boolean {
  return keyValueStore.read(mark) === "true";
}

export function areStepsDone(): boolean {
  return marks.every(hasRun);
}

/** Settings that this version stored are the owner's choices: no step may change them. */
export function markStepsAsDone(): void {
  for (const mark of marks) if (!hasRun(mark)) keyValueStore.write(mark, "true");
}
