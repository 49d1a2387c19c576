import { startBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { startDirector } from "#agent/director/start-director.ts";
import { startIdeBridge } from "#agent/ide-bridge/start-ide-bridge.ts";
import { startBots } from "#bots/start-bots.ts";
import { startActiveBotVoiceBinding } from "#bots/voices/active-bot-binding.ts";
import { startConnectors } from "#connectors/start-connectors.ts";
import { startXrayMode } from "#conversation/limits/xray-mode.ts";
import { serveDevices, startDevices } from "#devices/start-devices.ts";
import { startKnowledge } from "#knowledge/start-knowledge.ts";
import { startModels } from "#models/start-models.ts";
import { startPlans } from "#plans/start-plans.ts";
import { startProjects } from "#projects/start-projects.ts";
import { startTurns } from "#turn/start-turns.ts";
import { keepRouteTarget } from "#ui/chat/composer/sending/route-target.ts";
import { goOnWithSetup } from "#ui/docks/settings/local-brain/setup-under-way.ts";
import { tellMissionWindows } from "#ui/docks/panels/mission/main-window-at-work.ts";
import { startVoice } from "#voice/start-voice.ts";
import { startWorkbench } from "#workbench/start-workbench.ts";
import { publishRemoteClientContext } from "./publish-client-context.ts";
import { startRootEvents, takeWorkspacePrompts } from "./root-events.ts";
import type { Service } from "./run-services.ts";

/**
 * Every service that the first screen stands without, in the order in which they lean on each other. A panel in a window of its own has no chats, no turns and no browser tabs:
 * what needs those is for the "studio".
 */
export const services: readonly Service[] = [
  { name: "models", start: startModels, windows: "all" },
  { name: "voice", start: startVoice, windows: "all" },
  { name: "bots", start: startBots, windows: "all" },
  { name: "active bot's voice", start: startActiveBotVoiceBinding, windows: "all" },
  { name: "projects", start: startProjects, windows: "all" },
  { name: "browser agent", start: startBrowserAgent, windows: "studio" },
  { name: "workbench", start: startWorkbench, windows: "studio" },
  { name: "X-Ray mode", start: startXrayMode, windows: "studio" },
  { name: "knowledge", start: startKnowledge, windows: "studio" },
  { name: "plans", start: startPlans, windows: "studio" },
  { name: "turns", start: startTurns, windows: "studio" },
  { name: "whom messages go to", start: keepRouteTarget, windows: "studio" },
  { name: "root events", start: startRootEvents, windows: "studio" },
  { name: "coding programs", start: startIdeBridge, windows: "all" },
  { name: "director", start: startDirector, windows: "studio" },
  { name: "client context", start: publishRemoteClientContext, windows: "studio" },
  { name: "owner's devices", start: startDevices, windows: "studio" },
  { name: "answers for devices and visitors", start: serveDevices, windows: "main" },
  { name: "connected services", start: startConnectors, windows: "main" },
  { name: "local model on its way", start: goOnWithSetup, windows: "main" },
  { name: "mission control beside the studio", start: tellMissionWindows, windows: "main" },
  { name: "prompts of pop-outs", start: takeWorkspacePrompts, windows: "main" },
];
