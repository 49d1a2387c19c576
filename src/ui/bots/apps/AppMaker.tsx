import { AppWindow } from "lucide-react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** Stands above an app, where its page can't draw: that could look like any other, also like one that asks for a password. */
export function AppMaker({ botId }: { botId: string }) {
  const maker = useServiceState(botManager, ({ bots }) => bots.find(({ id }) => id === botId)?.name) ?? "a bot";
  return (
    <p className="flex shrink-0 items-center gap-1.5 border-b border-line px-3 py-0.5 text-label text-soft">
      <AppWindow aria-hidden className="size-3.5 shrink-0" />
      <span className="truncate">Made by {maker}. Type no password here.</span>
    </p>
  );
}
