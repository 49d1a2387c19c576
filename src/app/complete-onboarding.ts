/*
 * Ends the first start: saves the settings, brings the pinned bots in line with the chosen modes,
 * opens what the owner wants to begin with and puts the focus in the composer.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { loadSettings, saveSettings } from "#settings/settings-store.ts";
import { focusComposer } from "#ui/chat/composer/focus-composer.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";

/** The studio has to stand before it greets. */
const greetingDelayMs = 350;

/** The owner has answered the first questions, and chose what to begin with. */
export async function completeOnboarding(settings: AppSettings, startPath: string): Promise<void> {
  // This comes first and is awaited. If saving fails, no later step runs.
  await saveSettings({ ...settings, hasCompletedOnboarding: true });
  await botManager.syncPinnedBotsForExperienceModes(settings.experienceModes ?? ["companion"], settings.installedSkillPacks ?? []);
  if (startPath === "visual_ide") sendWindowEvent("daravor-open-right-dock", { tab: "atlas" });
  if (startPath === "coop_browser") sendWindowEvent("daravor-open-right-dock", { tab: "screen" });
  // The greeting is not awaited, so the composer gets the focus before it.
  if (startPath === "voice_avatar") setTimeout(greet, greetingDelayMs);
  focusComposer();
}

function greet(): void {
  // The settings are read afresh when the timer fires, not handed over from before.
  const settings = loadSettings();
  // A name of only blanks is trimmed to nothing and becomes "there", too.
  const name = settings.ownerName?.trim() || "there";
  const { studioName, assistantName } = BrandConfig;
  const greeting = `Welcome to ${studioName}, ${name}. I'm ${assistantName} — tell me what you want to design, code, or automate first.`;
  botVoiceEngine.speak(greeting, settings);
}
