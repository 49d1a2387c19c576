/*
 * Shows the bot's name, whether it is busy, and the lazily loaded stage in a strip whose height
 * can be dragged. It appears only while the stage's place is "sidebar" and the sidebar is folded
 * to a rail. Dragging goes through `stagePlace.resize`, which limits and stores the height; the
 * changed state then renders the strip anew.
 */
import { Sparkle } from "lucide-react";
import { Suspense } from "react";
import { BrandConfig } from "#settings/brand-config.ts";
import { useIsChatBusy } from "../../../frame/use-chat-bot.ts";
import { usePanes } from "../../../frame/use-panes.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { useViewport } from "../../../kit/hooks/use-viewport.ts";
import { PaneStrip } from "../../../kit/layout/PaneStrip.tsx";
import { useBotOnStage } from "../use-bot-on-stage.ts";
import { LaterBotStage } from "./later-bot-stage.ts";
import { stagePlace, stageSizes } from "./stage-place.ts";

/** The stage above the messages, while the sidebar is folded. A phone has no room for it. */
export function ChatStage() {
  const { place, inChat } = useServiceState(stagePlace);
  const { isSidebarRail } = usePanes();
  const isPhone = useViewport() === "phone";
  const botName = useBotOnStage()?.name;
  const isBusy = useIsChatBusy();
  // Stays below the hooks, since React needs the same hooks in the same order on each render.
  if (place !== "sidebar" || !isSidebarRail || isPhone) return null;
  // The stored height may be 84 to 280, but the stage is drawn at 104 to 220: a stored 250 shows
  // as 220.
  const height = Math.max(104, Math.min(220, inChat));
  return (
    <section aria-label="Stage" className="flex shrink-0 flex-col bg-window [@media(height<760px)]:hidden">
      <p className="flex items-center gap-2 px-4 pt-2 text-label text-soft">
        <Sparkle aria-hidden className="size-3 fill-accent text-accent" />
        <span className="flex-1 truncate">{botName ?? BrandConfig.assistantName}</span>
        {isBusy ? "Thinking…" : "Listening quietly"}
      </p>
      <div style={{ height }}>
        <Suspense>
          <LaterBotStage stageId="oriwen_inchat_traveling_nebula" heightPx={height} />
        </Suspense>
      </div>
      <PaneStrip label="Height of the stage" grows="down" {...stageSizes.inChat} size={inChat} onResize={(px) => stagePlace.resize("inChat", px)} />
    </section>
  );
}
