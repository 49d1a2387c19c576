/*
 * Shows what was written between the owner, the studio and one platform, and sends the owner's
 * words there. Programs and messages come from the browser agent's state, from which each draw
 * works out the open question, the standing and the visible messages. Both the message box and the
 * decision card send through write, whose answer tells whether the words went out. Effects on the
 * side flash the window, scroll, speak pending alerts and hand on new messages when no studio is
 * open.
 */
import { Smile } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { asksStudio, isBetween, isFromProgram, openQuestions, wordsOf } from "#agent/ide-bridge/bridge-messages.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { isStudioOpen } from "#platform/windows/main-window.ts";
import { windowFlashAttention } from "#platform/windows/window-attention.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { currentSettings, loadSettings } from "#settings/settings-store.ts";
import { hearProgram } from "#turn/relay/hear-program.ts";
import { directPlatformRelay, platformOf, type RelayOptions } from "#workbench/platforms/direct-platform-relay.ts";
import { platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-voice-announcer.ts";
import { PlatformDecisionCard } from "../../chat/cards/PlatformDecisionCard.tsx";
import { useOtherProject } from "../../chat/cards/use-other-project.ts";
import { MessageBody } from "../../chat/media/MessageBody.tsx";
import { OwnersText } from "../../chat/message/OwnersText.tsx";
import { detectTypedSecret } from "../../chat/secure/typed-secret.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Panel } from "../../kit/layout/Panel.tsx";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { ProgramFace } from "./ProgramFace.tsx";
import { ProgramMessageBox } from "./ProgramMessageBox.tsx";
import { ProgramStage } from "./ProgramStage.tsx";
import { ProgramStudio } from "./ProgramStudio.tsx";
import { ProgramVoiceButton } from "./ProgramVoiceButton.tsx";
import { describeTalk, senderOfMessage } from "./bridge-words.ts";

/**
 * Limits what is drawn, not what the standing is worked out from.
 */
const mostShown = 80;
/**
 * How long the scrolling waits after a change, so that the new message is on the page by then.
 */
const drawnMs = 30;

/** The talk with one coding program, in a window of its own or in the dock. */
export function ProgramWindow({ platformId, isDocked = false }: { platformId: string; isDocked?: boolean }) {
  // A platform may be in the list more than once. A connected copy goes before the others, and
  // without one the first is taken. With no copy at all this is undefined, and the name falls back
  // to "Coding program".
  const program = useBrowserAgent(({ bridgePrograms }) => {
    const copies = bridgePrograms.filter(({ platform }) => platform === platformId);
    return copies.find(({ isConnected }) => isConnected) ?? copies[0];
  });
  const all = useBrowserAgent(({ bridgeMessages }) => bridgeMessages);
  // The list is read as newest first, so it has to be cut before it is turned. Of 100 messages the
  // first 80 stay, and the newest ends up at the bottom. Turned first, the cut would keep the
  // oldest.
  const messages = all.filter(isBetween(platformId)).slice(0, mostShown).toReversed();
  // Date.now is passed, not called, so React calls it for the first draw and the time then stays
  // fixed. It divides the messages that were there before from the news.
  const [openedAt] = useState(Date.now);
  // Takes the first open question of this platform, or undefined when there is none. The questions
  // are sought in all messages, so one that is no longer among those shown still gets its card.
  const [question] = openQuestions(all).filter(({ sender }) => sender === platformId);
  // Gets every message of this talk, beyond the 80 shown. A program that isn't known counts as not
  // connected.
  const standing = describeTalk(all.filter(isBetween(platformId)), program?.isConnected ?? false);
  /** What the owner has to do so that the program gets what he wrote last. */
  const [hint, setHint] = useState("");
  const [isInStudio, setIsInStudio] = useState(false);
  const talk = useRef<HTMLDivElement>(null);
  const name = program?.label ?? "Coding program";
  const platform = platformOf({ platform: platformId, label: name });
  // Draws again when the persona changes, so that the stage comes or goes as soon as facePlacement
  // is switched in the studio below.
  useServiceState(platformPersonaStore);
  // In the dock there is no stage, whatever the persona says. The panel's heading then carries the
  // small face instead.
  const isOnStage = !isDocked && platformPersonaStore.getPersona(platformId).facePlacement !== "hidden";
  // The effect that flashes the window depends on this boolean, not on the question: when one
  // question follows another directly, it stays true and the effect doesn't run again.
  const isWaiting = question !== undefined;

  useEffect(() => {
    if (!isDocked) document.title = `${name} — ${BrandConfig.appName}`;
  }, [name, isDocked]);
  // Its window may lie behind others.
  useEffect(() => windowFlashAttention(isWaiting, `question ${platformId}`), [platformId, isWaiting]);
  useEffect(() => {
    // Of a long answer, the beginning.
    const timer = setTimeout(() => talk.current?.lastElementChild?.scrollIntoView({ block: "nearest" }), drawnMs);
    // A further change within the 30 ms drops the earlier timer, so messages that come in quick
    // succession lead to one scroll. It also stops the timer when the window closes.
    return () => clearTimeout(timer);
  }, [messages.length, hint]);
  // A pending alert is spoken at once if the window has the focus, otherwise when the owner comes
  // to it. The listener stays, so later alerts are asked for at each return.
  useEffect(() => {
    const hear = () => void platformVoiceAnnouncer.consumeAndSpeakPendingAlert(platformId, loadSettings());
    if (document.hasFocus()) hear();
    addEventListener("focus", hear);
    return () => removeEventListener("focus", hear);
  }, [platformId]);
  useEffect(() => {
    // Only messages from this platform that ask the studio and are younger than the window count.
    // They are turned around before they are handed on, so the oldest is heard first.
    const news = all.filter((message) => message.sender === platformId && asksStudio(message) && message.timestamp > openedAt);
    if (news.length > 0) void hearWithoutStudio(news.toReversed());
  }, [all, platformId, openedAt]);

  /** False when the text has to stay in its field. */
  async function write(text: string, about: Pick<RelayOptions, "inReplyToId" | "projectPath">): Promise<boolean> {
    // Has to come before the relay, as nothing can be called back after that. With false, the
    // message box puts the text back into its field.
    if (detectTypedSecret(text)) {
      showToast("This holds a key or a password, which the program would keep. Put it into the vault instead.", { tone: "failed" });
      return false;
    }
    try {
      const { win32RelayAutoSubmit } = platformPersonaStore.getPersona(platformId);
      // The caller's part comes last and adds the question or the folder. Its type allows just
      // these two, so it can't change how the text is submitted.
      const options = { win32RelayAutoSubmit, submitRequested: true, ...about };
      const { ok, verified, transport = "", summary } = await directPlatformRelay.sendDirectPlatformMessage(platform, text, options);
      // Set whether or not the sending worked, as the summary is what the owner reads below the
      // talk in either case.
      setHint(summary);
      // verified and ok are separate answers: the first decides whether the start is confirmed
      // aloud, the second whether the field stays empty. The speech isn't awaited, so it doesn't
      // hold up the answer.
      if (verified) void platformVoiceAnnouncer.speakTaskStartConfirmation({ platformId, platformName: name, promptText: text, transport, settings: loadSettings() });
      return ok;
    } catch (error) {
      // A failure ends here as a toast and false. The message box has no catch of its own, and a
      // rejection would leave its field empty with the words gone.
      showToast(reasonOf(error), { tone: "failed" });
      return false;
    }
  }

  return (
    <div className="flex h-full flex-col">
      {isOnStage && <ProgramStage platform={platform} />}
      <div className="min-h-0 flex-1">
        <Panel
          title={name}
          sign={!isOnStage && <ProgramFace platform={platform} />}
          actions={
            <>
              <ProgramVoiceButton platform={platform} />
              <IconButton icon={Smile} label="Choose its face and voice" onClick={() => setIsInStudio(true)} />
            </>
          }
          status={<StatusLine tone={standing.tone}>{standing.text}</StatusLine>}
        >
          {messages.length === 0 && <p className="text-soft">{`What you and ${name} write to each other will stand here.`}</p>}
          <div ref={talk} className="mx-auto flex w-full max-w-3xl flex-col gap-4">{messages.map((message) => <Words key={message.id} message={message} />)}</div>
        </Panel>
      </div>
      <div className="border-t border-line bg-pane p-3">
        <div className="mx-auto flex w-full max-w-3xl flex-col gap-2">
          {question && <PlatformDecisionCard key={question.id} question={question} onChoose={(answer) => write(answer, { inReplyToId: question.id })} />}
          {hint && (standing.tone === "waiting" || standing.tone === "neutral") && <p className="text-soft">{hint}</p>}
          <ProgramMessageBox platformId={platformId} name={name} answered={question ?? messages.findLast(isOfTalk)} onSend={write} />
        </div>
      </div>
      <ProgramStudio platform={isInStudio ? platform : null} onClose={() => setIsInStudio(false)} />
    </div>
  );
}

/** The studio's own orders are none of the owner's talk. */
function isOfTalk(message: BridgeMessage): boolean {
  // Picks the message that the box answers while no question is open. That message also settles
  // which project the next words are about.
  return message.sender === "user" || isFromProgram(message);
}

/** Otherwise the studio's window speaks. */
async function hearWithoutStudio(news: readonly BridgeMessage[]): Promise<void> {
  // Asked once for the whole batch, before any message is heard. If the studio is open, none of
  // them is taken up here.
  if (await isStudioOpen()) return;
  for (const message of news) hearProgram(message, true);
}

function Words({ message }: { message: BridgeMessage }) {
  const settings = useServiceState(currentSettings);
  const otherProject = useOtherProject(message.projectPath);
  const text = wordsOf(message);
  const isOwners = message.sender === "user";
  // A program's message always has a heading, the owner's own only when it is about another
  // project. An empty project name is filtered out, so no lone " · " is left behind the sender.
  const heading = (!isOwners || otherProject) && (
    <h3 className="text-label font-medium text-soft">{[senderOfMessage(message), otherProject].filter(Boolean).join(" · ")}</h3>
  );
  if (isOwners) return <article className="flex scroll-my-3 flex-col items-end gap-1">{heading}<OwnersText text={text} /></article>;
  return (
    <article className="flex scroll-my-3 flex-col gap-1">
      {heading}
      <MessageBody content={text} settings={settings} />
    </article>
  );
}
