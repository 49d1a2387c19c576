import type { SectionWorktree } from "#common/operations/section-operations.ts";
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
  const built = count("built");
  const ghosts = count("ghost");
  const faults = count("fault");
  const apart = worktrees.filter(({ status }) => status !== "merged").length;
  return (
    `Overwatch status on ${project}: ${built} ${built === 1 ? "section" : "sections"} verified clean, ${count("coding")} actively staged or coding, ` +
    `${ghosts} planned ghost ${ghosts === 1 ? "slice" : "slices"}, ${faults} runtime ${faults === 1 ? "fault" : "faults"}, ` +
    `and ${apart} isolated git worktree ${apart === 1 ? "bot" : "bots"} online.`
  );
}

/** By the voice on this computer, which is free. */
export async function speakStatus(text: string): Promise<void> {
  const settings: SpeechSettings = { ...loadSettings(), ttsEngine: "kokoro", speechEngineOverride: "kokoro" };
  const { botVoiceEngine } = await import("#voice/voice-engine.ts");
  botVoiceEngine.startNewStepSpeech();
  botVoiceEngine.feedStreamingText(text, settings, true);
}
