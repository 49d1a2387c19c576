/*
 * Draws the stage with the chat's bot, and below it a strip to change its height. The height lives
 * in `stageHeight`: the strip sets it there, and the new value comes back through the subscription
 * to the box, the stage and the strip alike.
 */
import { Suspense } from "react";
import { chatStore } from "#conversation/session/chat-store.ts";
import { useChatBot } from "../../frame/use-chat-bot.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { PaneStrip } from "../../kit/layout/PaneStrip.tsx";
import { lazyPart } from "../../kit/lazy-part.ts";
import { stageHeight, stageHeights } from "./stage-size.ts";

const BotStage = lazyPart(() => import("../../bots/stage/BotStage.tsx").then((module) => module.BotStage));

/** Who the owner talks to, at the head of the sidebar. */
export function SidebarStage() {
  const bot = useChatBot();
  const height = useServiceState(stageHeight);
  // A reply in any chat counts, not only in the one on screen.
  const isBusy = useServiceState(chatStore, ({ busySessionId }) => busySessionId !== null);
  // The box has its height before the stage has loaded, so what stands below doesn't jump.
  return (
    <>
      <div className="shrink-0 bg-window" style={{ height }}>
        <Suspense>
          <BotStage bot={bot} stageId="oriwen_sidebar_nebula" heightPx={height} isBusy={isBusy} />
        </Suspense>
      </div>
      <PaneStrip label="Height of the stage" grows="down" size={height} min={stageHeights.min} max={stageHeights.max} onResize={stageHeight.set} />
    </>
  );
}
