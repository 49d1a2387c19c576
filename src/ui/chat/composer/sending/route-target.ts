import { z } from "zod";
import { observable } from "#platform/state/observable.ts";
import { windowStore } from "#platform/storage/window-store.ts";
import { isPopout } from "#platform/windows/main-window.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { turnState } from "#turn/turn-state.ts";
import { directPlatformRelay, type DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";

const composerRouteTargets = ["zerudoravoz_mcp", "coder", "design_ui", "qa_bot"] as const;
export type ComposerRouteTarget = (typeof composerRouteTargets)[number];

/** Whom the owner's messages go to; null lets the studio decide. */
export const composerRouteTarget = observable<ComposerRouteTarget | null>(null);

/** In front of the message, for the model. */
export const routePrefixes: Readonly<Record<ComposerRouteTarget, string>> = {
  zerudoravoz_mcp: "[ROUTE TO ZERUDORAVOZ MCP BRIDGE] ",
  coder: "[TARGET: VYRA-CODER] ",
  design_ui: "[TARGET: DESIGN UI SPECIALIST] ",
  qa_bot: "[TARGET: DIRECTOR QA BOT] ",
};

/** Those that the owner can choose. */
export const routeTargets: readonly { target: ComposerRouteTarget | null; label: string }[] = [
  { target: null, label: "Whoever fits best" },
  { target: "coder", label: "Coder" },
  { target: "design_ui", label: "Designer" },
  { target: "qa_bot", label: "Tester" },
];

export function sendTo(target: ComposerRouteTarget | null): void {
  directPlatformRelay.clearDirectPlatform();
  composerRouteTarget.update(target);
}

/** From now on the owner talks to this coding program, which says what it has been waiting to say. */
export async function talkToProgram(platform: DirectPlatform): Promise<void> {
  composerRouteTarget.update(null);
  directPlatformRelay.focusPlatform(platform);
  turnState.patch({ pinnedRouteMode: "docked_ide" });
  const { platformVoiceAnnouncer } = await import("#workbench/platforms/platform-voice-announcer.ts");
  await platformVoiceAnnouncer.consumeAndSpeakPendingAlert(platform.id, loadSettings(), { allowPreemptLocalSpeaker: true });
}

/** Whether the studio looks at each message, and keeps what is for itself. */
export function shareWithProgram(): void {
  turnState.patch({ pinnedRouteMode: turnState.getState().pinnedRouteMode === "auto" ? "docked_ide" : "auto" });
}

const keptKey = "daravor_route_target";
const keptSchema = z.object({
  target: z.enum(composerRouteTargets).nullable(),
  program: z.object({ id: z.string(), name: z.string(), shortName: z.string() }).nullable(),
  pinnedRouteMode: z.enum(["auto", "vyra_local", "docked_ide"]),
});

/** What waits in the text field while the page loads anew still goes to whom it was written. Gives back what ends that. */
export function keepRouteTarget(): (() => void) | void {
  // It began with a copy of what the window keeps that opened it.
  if (isPopout()) return;
  const kept = windowStore.readJson(keptKey, keptSchema);
  if (kept) {
    composerRouteTarget.update(kept.target);
    if (kept.program) directPlatformRelay.focusPlatform(kept.program);
    turnState.patch({ pinnedRouteMode: kept.pinnedRouteMode });
  }
  return () => {
    const { pinnedRouteMode } = turnState.getState();
    const now: z.infer<typeof keptSchema> = { target: composerRouteTarget.getState(), program: directPlatformRelay.getState(), pinnedRouteMode };
    windowStore.write(keptKey, JSON.stringify(now));
  };
}
