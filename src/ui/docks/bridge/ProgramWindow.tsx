import { Send, Volume2 } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { isBetween, openQuestions } from "#agent/ide-bridge/bridge-messages.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { currentSettings, loadSettings } from "#settings/settings-store.ts";
import { directPlatformRelay, platformOf } from "#workbench/platforms/direct-platform-relay.ts";
import { platformPersonaStore, platformVoiceAnnouncer } from "#workbench/platforms/platform-persona.ts";
import { PlatformDecisionCard } from "../../chat/cards/PlatformDecisionCard.tsx";
import { MessageBody } from "../../chat/media/MessageBody.tsx";
import { OwnersText } from "../../chat/message/OwnersText.tsx";
import { detectTypedSecret } from "../../chat/secure/typed-secret.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Form, submitOnEnter } from "../../kit/fields/Form.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Panel } from "../../kit/layout/Panel.tsx";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { ProgramVoiceDialog } from "./ProgramVoiceDialog.tsx";
import { senderOfMessage } from "./bridge-words.ts";

const mostShown = 80;

/** A window of its own for the talk with one coding program. */
export function ProgramWindow({ platformId }: { platformId: string }) {
  const program = useBrowserAgent(({ bridgePrograms }) => bridgePrograms.find(({ platform }) => platform === platformId));
  const all = useBrowserAgent(({ bridgeMessages }) => bridgeMessages);
  const messages = all.filter(isBetween(platformId)).slice(0, mostShown).toReversed();
  const [question] = openQuestions(all).filter(({ sender }) => sender === platformId);
  const [isChoosingVoice, setIsChoosingVoice] = useState(false);
  const end = useRef<HTMLDivElement>(null);
  const name = program?.label ?? "Coding program";
  const platform = platformOf({ platform: platformId, label: name });

  useEffect(() => {
    document.title = `${name} — ${BrandConfig.appName}`;
  }, [name]);
  useEffect(() => void end.current?.scrollIntoView({ block: "end" }), [messages.length]);

  /** False when the text has to stay in its field. */
  async function write(text: string): Promise<boolean> {
    if (detectTypedSecret(text)) {
      showToast("This holds a key or a password, which the program would keep. Put it into the vault instead.", { tone: "failed" });
      return false;
    }
    try {
      const { win32RelayAutoSubmit } = platformPersonaStore.getPersona(platformId);
      const { ok, transport = "", summary } = await directPlatformRelay.sendDirectPlatformMessage(platform, text, { win32RelayAutoSubmit, submitRequested: true });
      if (summary) showToast(summary, { tone: ok ? "neutral" : "failed" });
      if (ok) void platformVoiceAnnouncer.speakTaskStartConfirmation({ platformId, platformName: name, promptText: text, transport, settings: loadSettings() });
      return ok;
    } catch (error) {
      showToast(reasonOf(error), { tone: "failed" });
      return false;
    }
  }

  return (
    <div className="flex h-full flex-col">
      <div className="min-h-0 flex-1">
        <Panel
          title={name}
          actions={<IconButton icon={Volume2} label="Voice" onClick={() => setIsChoosingVoice(true)} />}
          status={<StatusLine tone={program?.isConnected ? "done" : "neutral"}>{program?.isConnected ? "Connected" : "Not there"}</StatusLine>}
        >
          {messages.length === 0 && <p className="text-soft">{`What you and ${name} write to each other will stand here.`}</p>}
          {messages.map((message) => <Words key={message.id} message={message} />)}
          <div ref={end} />
        </Panel>
      </div>
      <div className="flex flex-col gap-2 border-t border-line bg-pane p-3">
        {question && <PlatformDecisionCard question={question} onChoose={(answer) => void write(answer)} />}
        <MessageBox name={name} onSend={write} />
      </div>
      <ProgramVoiceDialog platform={isChoosingVoice ? platform : null} onClose={() => setIsChoosingVoice(false)} />
    </div>
  );
}

function Words({ message }: { message: BridgeMessage }) {
  const settings = useServiceState(currentSettings);
  const { sender, title, content } = message;
  const text = content.includes(title) ? content : [title, content].filter(Boolean).join("\n\n");
  if (sender === "user") return <article className="flex justify-end"><OwnersText text={text} /></article>;
  return (
    <article className="flex flex-col gap-1">
      <h3 className="text-label font-medium text-soft">{senderOfMessage(message)}</h3>
      <MessageBody content={text} settings={settings} />
    </article>
  );
}

function MessageBox({ name, onSend }: { name: string; onSend: (text: string) => Promise<boolean> }) {
  const [text, setText] = useState("");
  const [isSending, setIsSending] = useState(false);

  async function send() {
    if (!text.trim() || isSending) return;
    setIsSending(true);
    if (await onSend(text.trim())) setText("");
    setIsSending(false);
  }

  return (
    <Form className="flex items-end gap-2" onSubmit={() => void send()}>
      <TextArea rows={1} aria-label={`Message to ${name}`} placeholder={`Write to ${name}`} value={text} onChange={setText} onKeyDown={submitOnEnter} />
      <IconButton type="submit" icon={Send} label="Send" disabled={!text.trim() || isSending} />
    </Form>
  );
}
