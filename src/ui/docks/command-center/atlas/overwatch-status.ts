/*
 * Puts the state of a project into one sentence and reads such a sentence out. The two functions
 * are independent: the first only counts what it is given, and the second takes any text.
 */
import type { SectionWorktree } from "#common/operations/section-operations.ts";
import { counted } from "#common/text/counted.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { SpeechSettings } from "#voice/engine/chosen-voice.ts";
import type { AtlasSection } from "#workbench/atlas/atlas-types.ts";

/** How the whole project stands, in one sentence to be read out. */
export function overwatchStatus(
  project: string,
  sections: readonly Pick<AtlasSection, "status">[],
  worktrees: readonly Pick<SectionWorktree, "status">[],
): string {
  const count = (wanted: AtlasSection["status"]) => sections.filter(({ status }) => status === wanted).length;
  // Whatever isn't merged counts as online, whichever other status it has.
  const apart = worktrees.filter(({ status }) => status !== "merged").length;
  return (
    `Overwatch status on ${project}: ${counted(count("built"), "section")} verified clean, ${count("coding")} actively staged or coding, ` +
    `${counted(count("ghost"), "planned ghost slice")}, ${counted(count("fault"), "runtime fault")}, ` +
    `and ${counted(apart, "isolated git worktree bot")} online.`
  );
}

/** By the voice on this computer, which is free. */
export async function speakStatus(text: string): Promise<void> {
  // The engine is set in a copy made for this call, after the spread so that it wins over the
  // owner's own choice.
  const settings: SpeechSettings = { ...loadSettings(), ttsEngine: "kokoro", speechEngineOverride: "kokoro" };
  // Loaded only when something is to be spoken, so that the sentence can be used without the voice
  // engine.
  const { botVoiceEngine } = await import("#voice/voice-engine.ts");
  botVoiceEngine.startNewStepSpeech();
  botVoiceEngine.feedStreamingText(text, settings, true);
}
