/*
 * Puts a bot's whole workspace into its own window: header, stage, chat and dock, with a drawer
 * for later tasks under the chat and one for messages between bots under the dock. The outer
 * component looks the bot up by id and passes the record down; the inner one opens the bot's
 * conversation and keeps the window's title and flashing in step with the record. Cards dropped on
 * the chat area are assigned to the bot, with a toast for the outcome.
 */
import { BotOff } from "lucide-react";
import { Suspense, useEffect, type ReactNode } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { windowFlashAttention } from "#platform/windows/window-attention.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { openBotConversation } from "#turn/sessions/open-bot-conversation.ts";
import { stopFromChat } from "#turn/stop/stop-elsewhere.ts";
import { readAtlasDrop, type DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { atlasCardType } from "#workbench/atlas/atlas-types.ts";
import { ChatPanel } from "../../chat/panel/ChatPanel.tsx";
import { assignSection } from "../../docks/command-center/atlas/assign-section.ts";
import { RightDock } from "../../docks/right-dock/RightDock.tsx";
import { frameLayout } from "../../frame/frame-layout.ts";
import { MainFrame } from "../../frame/MainFrame.tsx";
import { usePanes } from "../../frame/use-panes.ts";
import { useDrop } from "../../kit/hooks/use-drop.ts";
import { useKeptSize } from "../../kit/hooks/use-kept-size.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { PaneStrip } from "../../kit/layout/PaneStrip.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { LaterBotStage } from "../stage/place/later-bot-stage.ts";
import { BotWindowHeader } from "./BotWindowHeader.tsx";
import { Drawer } from "./Drawer.tsx";
import { sendFromBotWindow } from "./popout-turn.ts";
import { SwarmFeed, useSwarmMessages } from "./SwarmFeed.tsx";
import { TaskQueue, useQueuedTasks } from "./TaskQueue.tsx";
import { useWaitingSpeech } from "./use-waiting-speech.ts";

interface BotPopoutWorkspaceProps {
  botId: string;
  /** Above the messages. */
  notices: ReactNode;
  /** What waits for the owner, above the text field. */
  questions: ReactNode;
}

/** The studio for one bot, in a window of its own. */
export function BotPopoutWorkspace({ botId, ...parts }: BotPopoutWorkspaceProps) {
  // Looked up again whenever the manager's state changes, so a bot removed while its window is
  // open leads to the empty state below.
  const bot = useServiceState(botManager, ({ bots }) => bots.find(({ id }) => id === botId));
  if (!bot) return <main className="flex flex-1"><EmptyState icon={BotOff}>This bot isn't in the studio any more. You can close its window.</EmptyState></main>;
  // A component of its own, because its hooks need a bot that exists, and hooks can't follow the
  // early return above.
  return <BotWorkspace bot={bot} {...parts} />;
}

function BotWorkspace({ bot, notices, questions }: { bot: BotRecord } & Omit<BotPopoutWorkspaceProps, "botId">) {
  const { id, name, hasUnreadAlert } = bot;
  const { hasRoomBesideChat } = usePanes();
  // The key carries the bot's id, so each bot's window keeps its own stage height.
  const stage = useKeptSize(`daravor_popout_${id}_stage_h`, { min: 90, max: 420, start: 160 });
  // Read here as well as in TaskQueue, because a closed drawer doesn't mount its children and
  // still has to show the count.
  const queued = useQueuedTasks(bot);
  // Held here and not in the feed, so that messages are gathered and counted while the drawer is
  // closed.
  const swarm = useSwarmMessages();
  const { isDraggedOver, dropHandlers } = useDrop(atlasCardType, (event) => {
    // A drop that can't be read as a card is ignored.
    const card = readAtlasDrop(event);
    if (card) void assign(bot, card);
  });
  useWaitingSpeech(id);

  // Runs once for each bot id. The record is read from the manager at that moment, as the effect
  // doesn't run again when the record changes; with the whole bot as a dependency, each change to
  // it would open the conversation anew and bring back a dock the owner had closed.
  useEffect(() => {
    const current = botManager.getState().bots.find((one) => one.id === id);
    if (current) openBotConversation(current);
    if (hasRoomBesideChat) frameLayout.openDock();
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- afterwards the panes are as the owner has them
  }, [id]);
  // Separate from the effect above, so that renaming the bot changes the title and nothing else.
  useEffect(() => {
    document.title = `${name} — ${BrandConfig.appName}`;
  }, [name]);
  // What the call returns becomes the effect's cleanup, run before the next call and on unmount.
  // The comparison makes a missing flag count as false.
  useEffect(() => windowFlashAttention(hasUnreadAlert === true, id), [id, hasUnreadAlert]);

  return (
    <MainFrame
      header={<BotWindowHeader bot={bot} />}
      chat={
        <div {...dropHandlers} className="relative flex min-h-0 flex-1 flex-col">
          <div className="flex shrink-0 flex-col max-tablet:hidden [@media(height<700px)]:hidden">
            <div style={{ height: stage.size }} className="bg-window">
              <Suspense>
                <LaterBotStage stageId="bot_window" heightPx={stage.size} />
              </Suspense>
            </div>
            <PaneStrip label="Height of the stage" grows="down" {...stage} />
          </div>
          {notices}
          <ChatPanel onSend={(...message) => void sendFromBotWindow(name, ...message)} onStop={stopFromChat}>
            {questions}
          </ChatPanel>
          <Drawer label="For later" count={queued.length} botId={id} name="bottom_h" heights={{ min: 105, max: 360, start: 160 }}>
            <TaskQueue bot={bot} />
          </Drawer>
          {isDraggedOver && (
            <p className="pointer-events-none absolute inset-2 flex animate-fade items-center justify-center rounded-dialog border border-dashed border-accent/60 bg-pane/85 text-title font-medium">
              Drop it here, and {name} works on it
            </p>
          )}
        </div>
      }
      dock={
        <>
          <RightDock />
          <Drawer label="Between the bots" count={swarm.length} botId={id} name="bridge_h" heights={{ min: 96, max: 520, start: 200 }}>
            <SwarmFeed messages={swarm} />
          </Drawer>
        </>
      }
    />
  );
}

/**
 * Where the card has no project path, or an empty one, the project on screen supplies the folder;
 * with neither, cwd is undefined.
 */
async function assign(bot: BotRecord, card: DroppedAtlasCard): Promise<void> {
  // The callback words the success message. Section "Login" with route "/login" and a worktree
  // gives: Assigned "Login" (/login) · Isolated Git Worktree Active. An empty route adds no
  // brackets.
  const notice = await assignSection({ cwd: card.projectPath || projectOnScreen()?.path }, bot, card, ({ assignment: { sectionTitle, route }, parallelWorktreeTriggered }) =>
    `Assigned "${sectionTitle}"${route && ` (${route})`}${parallelWorktreeTriggered ? " · Isolated Git Worktree Active" : ""}`);
  // The tone comes with the notice, so one toast call covers whatever outcome is reported.
  if (notice) showToast(notice.text, { tone: notice.tone });
}
