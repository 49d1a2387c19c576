/*
 * Sets up which bot answers visitors on each of the owner's websites, and what it may tell them.
 * The first website's fields lie directly in the websiteChat state and further ones in its others
 * list, so edits go through change, which writes to the right place. WayIn leads from a missing
 * public address to the code for the website, by way of the tunnel. Questions reads and deletes
 * through the shell bridge what visitors have asked.
 */
import { useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import type { AnsweredWebsiteQuestion } from "#common/operations/website-chat-operations.ts";
import { buttonSnippet, embedSnippet } from "#devices/smart/embed-snippet.ts";
import { botForVisitors } from "#devices/visitors/answer-visitors.ts";
import { newSiteId, websiteChat, type ChatSite } from "#devices/visitors/website-chat.ts";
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
import { GetTunnelProgram } from "./GetTunnelProgram.tsx";

/** One of the owner's bots answers the visitors of his website. */
export function WebsiteChatSection() {
  const chat = useServiceState(websiteChat);
  const { bots } = useServiceState(botManager);
  // The id of the website on show. "" stands for the first one, which has no id in this list.
  const [shownId, setShownId] = useState("");
  const [isRemoving, setIsRemoving] = useState(false);
  const { isOn, others } = chat;
  // Looked up at each render: once a website is removed its id finds nothing, and the first one is
  // shown again without a reset.
  const other = others.find(({ id }) => id === shownId);
  // The chat state itself serves as the first website, as it has a bot and facts of its own.
  const site: ChatSite = other ?? chat;
  const bot = botForVisitors(site);
  // Without the shell's websiteChatServe, or without a bot to answer, there is nothing to set up.
  if (!getShellBridge()?.websiteChatServe || !bot) return null;

  // Works on the state at the time of the update, not on the one rendered. With website "b" on
  // show, change({ facts: "Open at 9" }) replaces the facts of "b" and leaves the other entries as
  // they are; with the first on show, the fields go to the top level and others is kept.
  const change = (fields: Partial<ChatSite>) => websiteChat.update((now) =>
    (other ? { ...now, others: now.others.map((one) => (one.id === other.id ? { ...one, ...fields } : one)) } : { ...now, ...fields }));
  // The new website starts with the bot of the one on show but with empty facts, so nothing is
  // made known there that the owner didn't write for it.
  function add(botId: string) {
    const id = newSiteId();
    websiteChat.update((now) => ({ ...now, others: [...now.others, { id, botId, facts: "" }] }));
    // Shows the new website at once. The same id must be used here and in the list, or the lookup
    // would fall back to the first.
    setShownId(id);
  }

  return (
    <SettingsSection
      title="Chat on your website"
      hint="One of your bots answers visitors, as long as the studio is open."
    >
      <Switch label="Answer visitors" hint="Each answer costs as much as a short reply in your chat: 300 a day at most." isOn={isOn} onChange={(isNowOn) => websiteChat.update((now) => ({ ...now, isOn: isNowOn, botId: botForVisitors(now)?.id ?? "" }))} />
      {isOn && (
        <>
          {others.length > 0 && (
            <SegmentedControl
              label="Which website"
              options={["", ...others.map(({ id }) => id)].map((value, index) => ({ value, label: `Website ${index + 1}` }))}
              value={other?.id ?? ""}
              onChange={setShownId}
            />
          )}
          <Field label="Who answers">
            <Select options={bots.map(({ id, name }) => ({ value: id, label: name }))} value={bot.id} onChange={(botId) => change({ botId })} />
          </Field>
          <Field label="What visitors may know" hint="Opening hours, prices, how to reach you. The bot knows nothing else of you, and anybody can get to read it.">
            <TextArea value={site.facts} onChange={(text) => change({ facts: text })} />
          </Field>
          <WayIn bot={bot} siteId={other?.id} />
          <div className="flex flex-wrap gap-2">
            <Button onClick={() => add(bot.id)}>Another website</Button>
            {other && <Button kind="danger" onClick={() => setIsRemoving(true)}>Remove this website</Button>}
          </div>
          <ConfirmDialog
            isOpen={isRemoving}
            title="Remove this website?"
            text="What its visitors may know is deleted. Take the code out of the website, too: nobody answers there any more."
            confirmLabel="Remove"
            isDangerous
            onConfirm={() => websiteChat.update((now) => ({ ...now, others: now.others.filter(({ id }) => id !== other?.id) }))}
            onClose={() => setIsRemoving(false)}
          />
          <Questions />
        </>
      )}
    </SettingsSection>
  );
}

/** The code for the website, once it can reach this computer. */
function WayIn({ bot, siteId }: { bot: BotRecord; siteId: string | undefined }) {
  const door = useFleetDoor();
  // Shows nothing until the door's state is known, so that no wrong advice flashes up.
  if (!door) return null;
  // An open tunnel is all the snippet needs. The steps below are for the time before that.
  if (door.tunnel.url) return <Snippet address={door.tunnel.url} bot={bot} siteId={siteId} />;

  async function openTunnel() {
    // A rejected call becomes an answer with an error, so both kinds of failure reach the same
    // toast. Success needs nothing here: the code appears as soon as the door's state carries the
    // tunnel's url.
    const answer = await getShellBridge()?.fleetSetTunnel?.({ isOpen: true }).catch(asFailure);
    if (answer && !answer.ok) showToast(answer.error, { tone: "failed" });
  }

  return (
    <>
      <p className="text-soft">Your website can't reach this computer yet. That takes a public address.</p>
      {door.tunnel.canOpen ? <Button className="self-start" onClick={openTunnel}>Open a public address</Button> : <GetTunnelProgram onInstalled={openTunnel} />}
    </>
  );
}

/**
 * Makes the code for one website in either of two looks. siteId is undefined for the first
 * website.
 */
function Snippet({ address, bot: { id, name }, siteId }: { address: string; bot: BotRecord; siteId: string | undefined }) {
  const [look, setLook] = useState<"button" | "frame">("button");
  // The two looks treat the first website differently: the button carries the bot's own id in
  // place of the missing siteId, while the frame gets no botId. For further websites both carry
  // the siteId.
  const snippet = look === "button" ? buttonSnippet({ botId: siteId ?? id, title: name }, address) : embedSnippet({ ownerName: name, botId: siteId }, address);
  // The button needs a script that is loaded and then connects, the frame only a page in a frame,
  // so a content security policy has to allow the address in different directives.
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

/**
 * Shows what visitors asked and what they were told. The list is read on request, not kept up to
 * date while it is open.
 */
function Questions() {
  // null means hidden, and an empty list means read but without questions. The difference matters:
  // an empty list is truthy, so the button then says "Hide" and the text for no questions appears.
  const [questions, setQuestions] = useState<readonly AnsweredWebsiteQuestion[] | null>(null);
  const [isAsking, setIsAsking] = useState(false);
  // Taken off the bridge, so they are called without it as their this. Without a bridge both are
  // undefined, and the optional calls do nothing.
  const { websiteChatList, websiteChatForget } = getShellBridge() ?? {};
  // No such call, or a failed one, gives an empty list. It also runs after a deletion that
  // succeeded, so that the list shows what is left; after one that failed, the list stays as it
  // was.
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
