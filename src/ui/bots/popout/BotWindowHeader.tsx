/*
 * Lays out the top bar of a bot's window: the bot's icon and name, who is speaking and the project
 * on the left, spending and the window's buttons on the right.
 */
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { BotIcon } from "../../chat/sidebar/BotIcon.tsx";
import { DockButton, SettingsButton, SwapPanesButton } from "../../frame/header-buttons.tsx";
import { ProjectChoice } from "../../frame/ProjectChoice.tsx";
import { SpendPill } from "../../frame/SpendPill.tsx";
import { SpeakerPill } from "./SpeakerPill.tsx";

export function BotWindowHeader({ bot }: { bot: BotRecord }) {
  // The empty span that grows is what pushes the later items to the right. A long name is cut off
  // at three fifths of the width.
  return (
    <div className="@container flex h-full items-center gap-1 px-2">
      <h1 className="flex max-w-3/5 min-w-0 items-center gap-2 px-1 font-medium">
        <BotIcon bot={bot} isActive />
        <span className="truncate">{bot.name}</span>
      </h1>
      <SpeakerPill />
      <ProjectChoice />
      <span className="flex-1" />
      <SpendPill />
      <SwapPanesButton />
      <SettingsButton />
      <DockButton />
    </div>
  );
}
