import { knownBots } from "#bots/manager/known-bots.ts";
import { followPastes } from "#conversation/session/pastes-here.ts";
import { startConversation } from "#conversation/start-conversation.ts";
import { followNewBuild } from "#devices/fleet/updates/follow-new-build.ts";
import { startOtherBrowsers } from "#platform/windows/other-browsers.ts";
import { startSettings } from "#settings/settings-store.ts";
import { followLiteMode } from "#ui/kit/lite-mode.ts";
import type { Service } from "./run-services.ts";

/** What the first screen shows comes from these. The others stand in `start-services.ts`, and load behind it. */
export const firstServices: readonly Service[] = [
  { name: "other browsers", start: startOtherBrowsers, windows: "all" },
  { name: "settings", start: startSettings, windows: "all" },
  { name: "what the owner pastes", start: followPastes, windows: "all" },
  { name: "lite mode", start: followLiteMode, windows: "all" },
  { name: "known bots", start: () => knownBots.load(), windows: "all" },
  { name: "conversation", start: startConversation, windows: "studio" },
  { name: "newer build of the page", start: followNewBuild, windows: "all" },
];
