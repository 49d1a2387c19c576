/*
 * Puts the chat together from several stores: they decide whether the start screen, a loading view
 * or the message list stands above the composer. What the owner sends passes through one function
 * here, which either hands it to the caller or, when no model can answer, gives it back and opens
 * the key dialog. Stopping also runs through one function, for the button and for Escape.
 */
import { useCallback, useEffect, useRef, useState, type ReactNode } from "react";
import { hasMessages } from "#conversation/saving/saved-chats.ts";
import { wasLastChatWrittenIn } from "#conversation/saving/session-storage.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { isOtherWindowReplying } from "#conversation/session/chats-at-work.ts";
import { answersElsewhere } from "#models/home-base/answers-elsewhere.ts";
import { laterPart } from "#platform/later-part.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { useDrop } from "../../kit/hooks/use-drop.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { useViewport } from "../../kit/hooks/use-viewport.ts";
import { HostLostNote } from "../../kit/layout/HostLostNote.tsx";
import { laterScreen } from "../../kit/later-screen.tsx";
import { ingestLater } from "../attachments/ingest-later.ts";
import { Composer } from "../composer/Composer.tsx";
import { useBusyProgram } from "../composer/use-busy-program.ts";
import { focusComposer } from "../composer/focus-composer.ts";
import { outgoingMessages, takeBackOutgoingMessages } from "../composer/sending/outgoing-messages.ts";
import type { SendMessage } from "../composer/sending/send-composer-contents.ts";
import { followUnseenReplies } from "../sidebar/unseen-replies.ts";
import { EmptyChat } from "../start/EmptyChat.tsx";
import { ExampleRequests } from "../start/ExampleRequests.tsx";
import { ModelChoiceContext } from "../start/model-choice-context.ts";
import { needsProviderKey } from "../start/needs-provider-key.ts";
import { NoModelNote } from "../start/NoModelNote.tsx";
import { useIsBotSpeaking } from "../voice/use-is-bot-speaking.ts";
import { MessageList, type MessageListHandle } from "./MessageList.tsx";
import { useEscapeToStop } from "./use-escape-to-stop.ts";
import { useTypingAnywhere } from "./use-typing-anywhere.ts";

const NotesAboveComposer = laterScreen(() => import("../composer/NotesAboveComposer.tsx").then((module) => module.NotesAboveComposer));
const ProviderKeyDialog = laterScreen(() => import("../start/ProviderKeyDialog.tsx").then((module) => module.ProviderKeyDialog));
/**
 * Used when a message can't go out for want of a key, so it is fetched through a dynamic import.
 */
const givingBack = laterPart(() => import("#turn/give-back.ts"));

/**
 * On a low screen, a card and the text field may not fit below each other: then both scroll. Not elsewhere, since that cuts
 * off the lists and notes that open above the field.
 */
const scrollsWhenLow =
  "max-h-full [@media(height<640px)]:has-[article,[role=alertdialog]]:overflow-y-auto " +
  "[@media(height<300px)]:not-has-[[role=listbox]]:overflow-y-auto";

interface ChatPanelProps {
  onSend: SendMessage;
  /**
   * May be called when no turn runs: a message on its way, a busy program or a reply in another
   * window is enough for the panel to offer stopping.
   */
  onStop: () => void;
  /** Cards that wait for the owner; they stand above the composer. */
  children?: ReactNode;
}

/** The chat on screen: its messages and the composer. */
export function ChatPanel({ onSend, onStop, children }: ChatPanelProps) {
  const { sessionId, isTurnRunning, isLoading, isEmpty } = useServiceState(chatStore, (chats) => {
    const chat = chats.sessions.find(({ id }) => id === chats.activeSessionId);
    // A chat that is listed but has no messages yet counts as loading; with no chat found, the
    // store's own flag decides. While that flag is set, isEmpty is a forecast: if the last chat
    // was not written in, the start layout stands at once, otherwise the loading view does.
    return {
      sessionId: chats.activeSessionId,
      isTurnRunning: chats.busySessionId !== null,
      isLoading: chat ? !chat.messages : chats.isLoading,
      // The text field doesn't move when the messages come.
      isEmpty: chat ? !hasMessages(chat) : !chats.isLoading || !wasLastChatWrittenIn(),
    };
  });
  const isMessageOnItsWay = useServiceState(outgoingMessages, (messages) => messages.length > 0);
  const isInOtherWindow = useServiceState(chatStore, ({ activeSessionId }) => isOtherWindowReplying(activeSessionId));
  // The running turn may belong to another chat, since busySessionId is compared with null and not
  // with this chat's id. The check for other windows asks about the active chat alone.
  const isBusy = isTurnRunning || isMessageOnItsWay || isInOtherWindow;
  const isBotSpeaking = useIsBotSpeaking();
  const isAnsweredElsewhere = useServiceState(answersElsewhere);
  // A missing key doesn't matter as long as the answers come from elsewhere.
  const needsKey = useServiceState(currentSettings, needsProviderKey) && !isAnsweredElsewhere;
  const [isChoosingModel, setIsChoosingModel] = useState(false);
  // The file list is spread into an array while the drop event is still being handled, as the
  // browser empties the drag data afterwards.
  const { isDraggedOver, dropHandlers } = useDrop("Files", ({ dataTransfer }) => {
    ingestLater([...dataTransfer.files]);
    focusComposer();
  });
  const isPhone = useViewport() === "phone";
  const panel = useRef<HTMLDivElement>(null);
  // Null while the start screen or the loading view is up, hence the optional call in send.
  const list = useRef<MessageListHandle>(null);

  // Must stay the same function from render to render: it is the context's value, and a new one
  // would draw all its readers again.
  const chooseModel = useCallback(() => {
    // The focus returns there: the button that asked is gone once there is a model.
    focusComposer();
    setIsChoosingModel(true);
  }, []);

  // Takes back what has not left yet, then stops the turn. Doing just the second would leave the
  // waiting messages in place.
  function stop() {
    takeBackOutgoingMessages();
    onStop();
  }

  const canStop = useBusyProgram() !== "" || isBusy;
  // Work comes before speech: while something can be stopped, Escape stops that, and the voice is
  // silenced by Escape only when nothing else runs. A bot that still speaks after the work has
  // ended takes another press.
  useEscapeToStop(panel, canStop || isBotSpeaking, canStop ? stop : () => botVoiceEngine.stopSpeaking());
  useTypingAnywhere();
  // Passed as the effect itself, so whatever it returns is the cleanup. The empty list makes it
  // run on mount and not again for each chat.
  useEffect(followUnseenReplies, []);

  // Shared by the composer and the notes above it, so the check for a key holds for both.
  const send: SendMessage = (text, attachments, options) => {
    // A coding program brings its own model.
    if (needsKey && !directPlatformRelay.getActiveDirectPlatform()) {
      // Not awaited: the dialog opens while this part may still be loading. Left-out attachments
      // and options become an empty array and an empty object.
      void givingBack.use(({ giveBack }) => giveBack({ text, attachments: attachments ?? [], options: options ?? {} }));
      // Leaves before onSend. The message is not queued either, so the owner has to send it again
      // once there is a key.
      return chooseModel();
    }
    // The sessionId used below is from the render that made this function, while the store knows
    // the chat on screen now. For a message to chat a with b open, the ids differ and b's list
    // stays where the owner left it.
    onSend(text, attachments, options);
    // By then the owner may read in another chat.
    if ((options?.sessionId ?? sessionId) === chatStore.getState().activeSessionId) list.current?.scrollToEnd();
  };

  // The keys matter. The composer keeps its own through all three layouts, so the text field isn't
  // mounted anew when the first message arrives. The list is keyed by chat, so another chat begins
  // with fresh scroll and archive state.
  return (
    <ModelChoiceContext value={chooseModel}>
      <div ref={panel} {...dropHandlers} className="relative flex min-h-0 flex-1 flex-col">
        {isEmpty ? (
          <div
            key="start"
            className="flex min-h-0 flex-4 flex-col justify-end-safe overflow-y-auto [container-type:size] max-tablet:justify-center-safe"
          >
            {/* Toasts stand above the headline, not over it. */}
            <div className="toast-base pb-8 [@container_(height<96px)]:hidden">
              {!isLoading && <EmptyChat needsKey={needsKey} onAddKey={chooseModel} />}
              {!isLoading && isPhone && <ExampleRequests />}
            </div>
          </div>
        ) : isLoading ? (
          <div key="loading" className="flex flex-1 flex-col justify-center">
            <HostLostNote />
          </div>
        ) : (
          <MessageList key={sessionId} ref={list} sessionId={sessionId} />
        )}
        <div
          key="composer"
          className={`${isEmpty ? "" : "toast-base"} mx-auto flex w-full max-w-[892px] shrink-0 flex-col gap-2 px-4 pb-[max(16px,var(--safe-bottom))] ${scrollsWhenLow}`}
        >
          {children}
          {needsKey && !isEmpty && <NoModelNote onAddKey={chooseModel} />}
          <NotesAboveComposer sessionId={sessionId} onSend={send} />
          <Composer sessionId={sessionId} isBusy={isBusy} onSend={send} onStop={stop} />
        </div>
        {isEmpty && (
          <div key="space" className="min-h-0 flex-5 [container-type:size] max-tablet:hidden">
            {!isLoading && !isPhone && <ExampleRequests />}
          </div>
        )}
        {isDraggedOver && (
          <p className="pointer-events-none absolute inset-2 flex animate-fade items-center justify-center rounded-dialog border border-dashed border-accent/60 bg-pane/85 text-title font-medium">
            Drop the files to attach them
          </p>
        )}
      </div>
      {/* Stands ready: a key that is pasted at once must not land in the prompt. */}
      <ProviderKeyDialog isOpen={isChoosingModel} onClose={() => setIsChoosingModel(false)} />
    </ModelChoiceContext>
  );
}
