/*
 * Draws one bot's face across a whole window and names the window after it. Which bot it is comes
 * from the window's own agent id if it has one, else from the bot manager's active bot, so a
 * window without an id follows the owner's choice. The face is sized from the window and drawn
 * anew on resize.
 */
import { useEffect, useSyncExternalStore } from "react";
import { defaultStudioBotId } from "#bots/catalogue/official-bot-catalogue.ts";
import { lookOf } from "#bots/faces/face-choice.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { isPlatformBot } from "#bots/manager/platform-studio.ts";
import { BotFace } from "#ui/bots/stage/BotFace.tsx";
import { agentOfWindow } from "#platform/windows/companion-window.ts";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";
import { botOfPlatform, platformPersonaStore } from "#workbench/platforms/platform-persona.ts";

/** A bot's face and nothing else, to stand beside other work. */
export function CompanionWindow() {
  const agentId = agentOfWindow();
  // Looks for the window's agent, else the active bot. If that id is not in the list, the default
  // studio bot steps in, and without that one too the result is undefined and the window stays
  // empty.
  const active = useServiceState(botManager, ({ bots, activeBotId }) =>
    bots.find(({ id }) => id === (agentId ?? activeBotId)) ?? bots.find(({ id }) => id === defaultStudioBotId));
  useServiceState(platformPersonaStore);
  // A coding program's bot is built from its id, so it goes before whatever the list gave.
  const bot = agentId && isPlatformBot(agentId) ? botOfPlatform({ id: agentId, name: "Coding program" }) : active;
  // The shorter side, so that the face fits both ways: a window of 400 by 300 gives 300.
  const side = useSyncExternalStore(onResize, () => Math.min(innerWidth, innerHeight));
  useEffect(() => {
    if (bot) document.title = bot.name;
  }, [bot]);
  return (
    <main className="grid h-dvh place-items-center overflow-hidden">
      {bot && <BotFace botId={bot.id} botName={bot.name} {...lookOf(bot)} size="stage" customSizePx={side} isActiveBot hasUnreadAlert={bot.hasUnreadAlert} alertReason={bot.alertReason} />}
    </main>
  );
}

function onResize(tell: () => void): () => void {
  addEventListener("resize", tell);
  return () => removeEventListener("resize", tell);
}
