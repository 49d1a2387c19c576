/*
 * Lists the bots on a phone so that one can be picked for the next command, with the composer
 * below the list. useRoster supplies each bot together with its state, and the view keeps none of
 * its own. Taps, prompts and speech all go out through the callbacks.
 */
import { Button } from "../../kit/controls/Button.tsx";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import { BotIcon } from "../sidebar/BotIcon.tsx";
import { MobileComposer } from "./MobileComposer.tsx";
import { useRoster } from "./use-roster.ts";

/**
 * What the view reports to its parent. The two optional callbacks also decide whether their
 * buttons exist.
 */
interface BotsRosterViewProps {
  /**
   * Gets the bot's id on every tap, also for the bot that is active already.
   */
  onSelectBotForChat: (botId: string) => void;
  /** Both lead to what stands on the computer that works for a phone. */
  onOpenFourPlans?: (() => void) | undefined;
  /**
   * Left out or undefined, it takes the "+ Market" button away.
   */
  onOpenBotMarket?: (() => void) | undefined;
  /**
   * This and onSpeak are handed to MobileComposer as they are.
   */
  onSendPrompt: () => void;
  onSpeak: (text: string) => void;
}

/**
 * Work goes before activity: a working bot shows its percentage and the "done" tone even if it is
 * the active one. An active bot at rest gives the dot no tone, and the span around it sets the
 * accent colour instead. The second line takes the current step, else the description, else
 * "Ready", also when the description is empty. aria-current is dropped for the others, where false
 * would be written out as an attribute.
 */
export function BotsRosterView({ onSelectBotForChat, onOpenFourPlans, onOpenBotMarket, onSendPrompt, onSpeak }: BotsRosterViewProps) {
  // Each entry has the bot, whether it is active or working, its step and its percentage, which is
  // shown only during work.
  const roster = useRoster();
  return (
    <>
      <ScrollArea className="px-3 pb-3">
        <div className="flex items-center gap-2 py-3">
          <p className="min-w-0 flex-1 text-soft">Tap any specialist to target your next command.</p>
          {onOpenFourPlans && <Button size="small" onClick={onOpenFourPlans}>📜 4 Plans</Button>}
          {onOpenBotMarket && <Button size="small" onClick={onOpenBotMarket}>+ Market</Button>}
        </div>
        <ul className="flex flex-col gap-1">
          {roster.map(({ bot, isActive, percent, step, isWorking }) => (
            <li key={bot.id}>
              <button
                type="button"
                aria-current={isActive || undefined}
                onClick={() => onSelectBotForChat(bot.id)}
                className="flex w-full items-center gap-3 rounded-control p-2 text-left transition-colors hover:bg-hover active:bg-press aria-current:bg-hover"
              >
                <BotIcon bot={bot} isActive={isActive} size="large" />
                <span className="min-w-0 flex-1">
                  <span className="flex items-center gap-1.5">
                    <span className={isActive ? "flex [--tone:var(--color-accent)]" : "flex"}>
                      <StatusDot tone={isWorking ? "done" : isActive ? undefined : "neutral"} />
                    </span>
                    <span className="truncate font-medium">{bot.name}</span>
                    <span className="shrink-0 text-label text-soft">{bot.category}</span>
                  </span>
                  <span className="block truncate text-soft">{step ? `⚡ ${step}` : bot.shortDescription || "Ready"}</span>
                </span>
                {isWorking && <Pill tone="done">{`${percent}%`}</Pill>}
                {!isWorking && <span className={isActive ? "text-label font-semibold text-accent" : "text-label text-soft"}>{isActive ? "ACTIVE" : "READY"}</span>}
              </button>
            </li>
          ))}
        </ul>
      </ScrollArea>
      <MobileComposer onSendPrompt={onSendPrompt} onSpeak={onSpeak} />
    </>
  );
}
