import { useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import type { AnsweredWebsiteQuestion } from "#common/operations/website-chat-operations.ts";
import { buttonSnippet, embedSnippet } from "#devices/smart/embed-snippet.ts";
import { botForVisitors } from "#devices/visitors/answer-visitors.ts";
import { websiteChat, type ChatSite } from "#devices/visitors/website-chat.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { CopyButton } from "../../kit/controls/CopyButton.tsx";
import { shortMoment } from "../../kit/dates.ts";
import { Field } from "../../kit/fields/Field.tsx";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { Switch } from "../../kit/fields/Switch.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { useFleetDoor } from "../fleet/use-fleet-door.ts";

/** One of the owner's bots answers the visitors of his website. */
export function WebsiteChatSection() {
  const { isOn, others, botId, facts } = useServiceState(websiteChat);
  const { bots } = useServiceState(botManager);
  const [shown, setShown] = useState(0);
  const [isRemoving, setIsRemoving] = useState(false);
  const sites: readonly ChatSite[] = [{ botId, facts }, ...others];
  const place = shown < sites.length ? shown : 0;
  const named = sites.map((site) => botForVisitors(site));
  const bot = named[place];
  if (!getShellBridge()?.websiteChatServe || !bot) return null;
  const free = bots.filter(({ id }) => !named.some((taken) => taken?.id === id));

  const setOthers = (change: (others: readonly ChatSite[]) => ChatSite[]) => websiteChat.update((chat) => ({ ...chat, others: change(chat.others) }));
  const change = (fields: Partial<ChatSite>) =>
    (place === 0 ? websiteChat.update((chat) => ({ ...chat, ...fields })) : setOthers((all) => all.map((other, index) => (index === place - 1 ? { ...other, ...fields } : other))));
  const add = ([next] = free) => {
    if (!next) return;
    setOthers((all) => [...all, { botId: next.id, facts: "" }]);
    setShown(sites.length);
  };

  return (
    <SettingsSection
      title="Chat on your website"
      hint="One of your bots answers visitors, as long as the studio is open."
    >
      <Switch label="Answer visitors" hint="Each answer costs as much as a short reply in your chat: 300 a day at most." isOn={isOn} onChange={(isNowOn) => websiteChat.update((chat) => ({ ...chat, isOn: isNowOn, botId: named[0]?.id ?? "" }))} />
      {isOn && (
        <>
          {sites.length > 1 && (
            <SegmentedControl
              label="Which website"
              options={named.map((one, index) => ({ value: String(index), label: one?.name ?? "" }))}
              value={String(place)}
              onChange={(index) => setShown(Number(index))}
            />
          )}
          <Field label="Who answers">
            <Select options={bots.filter((one) => one === bot || free.includes(one)).map(({ id, name }) => ({ value: id, label: name }))} value={bot.id} onChange={(id) => change({ botId: id })} />
          </Field>
          <Field label="What visitors may know" hint="Opening hours, prices, how to reach you. The bot knows nothing else of you, and anybody can get to read it.">
            <TextArea value={sites[place]?.facts ?? ""} onChange={(text) => change({ facts: text })} />
          </Field>
          <WayIn bot={bot} isFirst={place === 0} />
          <div className="flex flex-wrap gap-2">
            {free.length > 0 && <Button onClick={() => add()}>Another website</Button>}
            {place > 0 && <Button kind="danger" onClick={() => setIsRemoving(true)}>Remove this website</Button>}
          </div>
          <ConfirmDialog
            isOpen={isRemoving}
            title="Remove this website?"
            text={`What its visitors may know is deleted. Take the code out of the website, too: else ${named[0]?.name ?? "your first bot"} answers there.`}
            confirmLabel="Remove"
            isDangerous
            onConfirm={() => setOthers((all) => all.filter((_, index) => index !== place - 1))}
            onClose={() => setIsRemoving(false)}
          />
          <Questions />
        </>
      )}
    </SettingsSection>
  );
}

/** The code for the website, once it can reach this computer. */
function WayIn({ bot, isFirst }: { bot: BotRecord; isFirst: boolean }) {
  const door = useFleetDoor();
  const [isOpening, setIsOpening] = useState(false);
  if (!door) return null;
  if (door.tunnel.url) return <Snippet address={door.tunnel.url} bot={bot} isFirst={isFirst} />;

  async function openTunnel() {
    setIsOpening(true);
    const answer = await getShellBridge()?.fleetSetTunnel?.({ isOpen: true }).catch(asFailure);
    setIsOpening(false);
    if (answer && !answer.ok) showToast(answer.error, { tone: "failed" });
  }

  return (
    <>
      <p className="text-soft">
        {`Your website can't reach this computer yet. ${door.tunnel.canOpen ? "That takes a public address." : "Install the program cloudflared here: then the studio opens a public address for it."}`}
      </p>
      {door.tunnel.canOpen && <Button className="self-start" isBusy={isOpening} onClick={() => void openTunnel()}>Open a public address</Button>}
    </>
  );
}

function Snippet({ address, bot: { id, name }, isFirst }: { address: string; bot: BotRecord; isFirst: boolean }) {
  const [look, setLook] = useState<"button" | "frame">("button");
  const snippet = look === "button" ? buttonSnippet({ botId: id, title: name }, address) : embedSnippet({ ownerName: name, ...(!isFirst && { botId: id }) }, address);
  const places = look === "button" ? "script-src and connect-src" : "frame-src";
  return (
    <div className="flex flex-col gap-2">
      <SegmentedControl label="Look" options={[{ value: "button", label: "A button that opens it" }, { value: "frame", label: "Always open" }]} value={look} onChange={setLook} />
      <div className="flex items-start gap-2 rounded-control border border-line bg-raised p-3">
        <code className="min-w-0 flex-1 font-mono text-label whitespace-pre-wrap wrap-anywhere">{snippet}</code>
        <CopyButton getText={() => snippet} label="Copy the code" />
      </div>
      <p className="text-soft">
        {`Put this before </body> in your website's pages. If they have a content security policy, it must allow ${new URL(address).origin} in ${places}.`}
        {address.includes(".trycloudflare.com") && " This tunnel gets another address each time it starts: then the code needs the new one."}
      </p>
    </div>
  );
}

function Questions() {
  const [questions, setQuestions] = useState<readonly AnsweredWebsiteQuestion[] | null>(null);
  const [isAsking, setIsAsking] = useState(false);
  const { websiteChatList, websiteChatForget } = getShellBridge() ?? {};
  const read = async () => setQuestions((await websiteChatList?.().catch(() => null)) ?? []);
  return (
    <>
      <div className="flex flex-wrap gap-2">
        <Button aria-expanded={questions !== null} onClick={() => (questions ? setQuestions(null) : void read())}>{questions ? "Hide their questions" : "Show their questions"}</Button>
        {questions && questions.length > 0 && <Button kind="danger" onClick={() => setIsAsking(true)}>Delete them</Button>}
      </div>
      <ConfirmDialog
        isOpen={isAsking}
        title="Delete your visitors' questions?"
        text="All of them go, with the answers they got. This can't be undone."
        confirmLabel="Delete"
        isDangerous
        onConfirm={() => void websiteChatForget?.().then(read, () => {})}
        onClose={() => setIsAsking(false)}
      />
      {questions?.length === 0 && <p className="text-soft">Nobody has asked anything yet.</p>}
      {questions && questions.length > 0 && (
        <ol aria-label="Questions of visitors" className="flex flex-col">
          {questions.map(({ at, pageUrl, question, answer }, index) => (
            <li key={index} className="border-b border-line py-2 wrap-anywhere last:border-0">
              <p className="text-label text-soft">{[shortMoment(at), pageUrl].filter(Boolean).join(" · ")}</p>
              <p className="whitespace-pre-wrap">{question}</p>
              <p className="whitespace-pre-wrap text-soft">{answer || "Got no answer."}</p>
            </li>
          ))}
        </ol>
      )}
    </>
  );
}
