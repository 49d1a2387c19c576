/*
 * Lists the pinned bots as buttons: a grid with names, or a column of icons where `isRail` is set.
 * Which bots are listed depends on `knownBots`, but which one is marked depends on the chat on
 * screen, so the mark needn't be on the bot chosen last. A click only hands the bot's id to
 * `onChoose`, and the parent decides what comes of it.
 */
import { Plus } from "lucide-react";
import { knownBots } from "#bots/manager/known-bots.ts";
import { listPinnedBots } from "#bots/market/list-pinned-bots.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { useChatBot } from "../../frame/use-chat-bot.ts";
import { classes } from "../../kit/classes.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { BotCard } from "./BotCard.tsx";
import { BotIcon } from "./BotIcon.tsx";
import { BotMenu } from "./BotMenu.tsx";

interface PinnedBotsProps {
  /** Below each other, without their names. */
  isRail?: boolean;
  /**
   * Called at each click, also for the bot that is marked already.
   */
  onChoose: (botId: string) => void;
}

export function PinnedBots({ isRail = false, onChoose }: PinnedBotsProps) {
  // `activeBotId` serves only to make up the list here; the mark below doesn't use it.
  const { bots, activeBotId } = useServiceState(knownBots, (state) => ({ bots: state.bots, activeBotId: state.activeBotId }));
  // A project's chat may be with another bot than the one that was chosen last.
  const speakerId = useChatBot()?.id;
  // Any program in the relay counts, whichever it is.
  const isWithProgram = useServiceState(directPlatformRelay, (program) => program !== null);
  return (
    <ul aria-label="Bots" className={isRail ? "flex flex-col items-center gap-1" : "grid max-h-50 shrink-0 grid-cols-[repeat(auto-fill,minmax(64px,1fr))] overflow-y-auto px-2"}>
      {listPinnedBots({ bots, activeBotId }).map((bot) => {
        // With a program in the relay no bot is marked: if the chat is with "scout", its button
        // loses the mark until the relay holds null again.
        const isActive = bot.id === speakerId && !isWithProgram;
        // The key belongs on the outermost element, for React to tell the entries apart. A bot
        // named Scout with an unread alert but no reason is read out as "Scout: has something to
        // say".
        return (
          <BotMenu key={bot.id} bot={bot}>
            <BotCard bot={bot} side={isRail ? "right" : "bottom"}>
              <button
                type="button"
                aria-label={bot.hasUnreadAlert ? `${bot.name}: ${bot.alertReason ?? "has something to say"}` : bot.name}
                aria-current={isActive || undefined}
                onClick={() => onChoose(bot.id)}
                className={classes(
                  "flex flex-col items-center rounded-control transition-colors -outline-offset-2 hover:bg-hover",
                  isRail ? "p-1.5" : "w-full gap-1 py-1.5",
                )}
              >
                <BotIcon bot={bot} isActive={isActive} size="large" />
                {!isRail && (
                  <span className={classes("line-clamp-2 w-full px-0.5 text-center text-label wrap-anywhere hyphens-auto", isActive ? "text-strong" : "text-soft")}>
                    {bot.name}
                  </span>
                )}
              </button>
            </BotCard>
          </BotMenu>
        );
      })}
      {/* A phone's market stands on its computer. */}
      {!isPairedPhone() && (
        <li className={isRail ? "" : "flex justify-center pt-2.5"}>
          <IconButton icon={Plus} label="Open Bot Market" onClick={() => sendWindowEvent("daravor-open-bot-market")} />
        </li>
      )}
    </ul>
  );
}
