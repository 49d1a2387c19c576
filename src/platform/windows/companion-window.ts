import { openStudioWindow } from "./open-studio-window.ts";

/** Shows nothing but a bot's face: the studio's windows tell it how that moves. */
export function isCompanionFace(): boolean {
  return parameter("popoutCompanion") === "1";
}

/** A window beside the studio that shows only a face. */
export function isPopoutCompanionWindow(): boolean {
  return isCompanionFace() || agentOfWindow() !== null;
}

/** Whose face it is; null for that of the bot that the owner talks to. */
export function agentOfWindow(): string | null {
  return parameter("popoutAgent") || null;
}

export function openCompanionWindow(agentId?: string): void {
  const agent = agentId ? `&popoutAgent=${encodeURIComponent(agentId)}` : "";
  openStudioWindow(`popoutCompanion=1${agent}`, `vyra_companion_${agentId ?? "active"}`, { width: 340, height: 340 });
}

function parameter(name: string): string | null {
  return typeof location === "undefined" ? null : new URLSearchParams(location.search).get(name);
}
