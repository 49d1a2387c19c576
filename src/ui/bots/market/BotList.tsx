/*
 * Shows the bots of one view, narrowed by the words typed, with the buttons and the menu for each.
 * The bots and the submissions come from the bot manager's state, so what its methods change there
 * comes back as a new render, and nothing is copied into a list here. The view belongs to the
 * caller, and so do the texts about what came of an action, handed over through `onStatus`. Which
 * dialog is open is kept here, since the menu entries only ask for one.
 */
import { Bot, Ellipsis, MessageSquare, PackagePlus, Pin, Plus, RefreshCw, SearchX } from "lucide-react";
import { useState } from "react";
import { studiosHandle } from "#bots/catalogue/official-bot-catalogue.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { isOwnBot, type BotRecord } from "#bots/manager/bot-records.ts";
import { holdsWords } from "#common/text/holds-words.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { BotIcon } from "../../chat/sidebar/BotIcon.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { FileButton } from "../../kit/controls/FileButton.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { botActions, type BotDialog } from "../bot-actions.ts";
import { BotDialogs } from "../BotDialogs.tsx";
import { FacesForAll } from "./FacesForAll.tsx";
import { PublishDialog } from "./PublishDialog.tsx";
import { VoicesForAll } from "./VoicesForAll.tsx";

/**
 * "official" stands for whatever `isOwnBot` denies, so bots from the market are in that view too.
 */
export type ViewChoice = "official" | "local";

interface BotListProps {
  view: ViewChoice;
  onView: (view: ViewChoice) => void;
  /** The owner wants to make one. */
  onNew: () => void;
  /**
   * Gets the outcome in words, good or bad: of an import, an update, an offer to the market or a
   * review.
   */
  onStatus: (text: string) => void;
  onSelect: (botId: string) => void;
}

/**
 * Spread over the menu entry for offering a bot while there is no gateway. The entry stays in
 * sight and says why it can't be used, instead of being missing.
 */
const noMarket = { hint: "This studio isn't connected to the market.", isDisabled: true };

/** The bots that come with the studio or from the market, and the owner's own. */
export function BotList({ view, onView, onNew, onStatus, onSelect }: BotListProps) {
  const bots = useServiceState(botManager, (state) => state.bots);
  const submissions = useServiceState(botManager, (state) => state.pendingBountySubmissions);
  const [wanted, setWanted] = useState("");
  // The whole record is kept, so the dialog works with the bot as it was when the owner chose the
  // entry.
  const [publishing, setPublishing] = useState<BotRecord | null>(null);
  // Only the id is kept, unlike with `publishing`, and the record is looked up anew in each
  // render. The dialog thus shows what its own changes do to the bot.
  const [open, setOpen] = useState<{ botId: string; dialog: BotDialog } | null>(null);
  // Once a bot is deleted, nothing is found for its id, and its dialog goes away even if nobody
  // has closed it.
  const botInDialog = open && bots.find(({ id }) => id === open.botId);
  // Both views and all names count here, whatever is typed, because the button updates every
  // pinned bot. It appears from two on: for a single one, the "Update" button on its card will do.
  const outdated = bots.filter((bot) => bot.hasMarketUpdate && bot.pinnedToSidebar);
  // In the "local" view the comparison lets through bots that are the owner's own, in the
  // "official" view those that are not. The words are looked for in the name, the description and
  // the category together, so a bot can be found by what it is for.
  const shown = bots.filter((bot) => isOwnBot(bot) === (view === "local")
    && holdsWords(`${bot.name} ${bot.shortDescription} ${bot.category}`, wanted));

  // Only the first file is taken. The caller doesn't wait for this, so what the import reports has
  // to reach the owner through `onStatus`.
  async function take([file]: File[]) {
    if (!file) return;
    const imported = await botManager.importSealedDaravorPackage(await file.text());
    // An import that is turned down comes back as a result with an `error`, and that text is shown
    // as it is.
    onStatus(imported.ok ? `${imported.bot.name} is one of your bots now. It may use safe tools only, until you allow more.` : imported.error);
    // The button for this is only in the "local" view, but the owner may have gone to the other
    // one while the file was read. This brings him to where the new bot is. After a failure he
    // stays where he is.
    if (imported.ok) onView("local");
  }

  // An empty list gets one of two texts. With words typed, or in the "official" view, the search
  // is taken as the reason. In the "local" view with nothing typed, the owner has no bots yet and
  // is offered to make one. Blanks alone count as nothing typed.
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <SegmentedControl<ViewChoice> label="Which bots" options={[{ value: "official", label: "Official" }, { value: "local", label: "My own" }]} value={view} onChange={onView} />
        <TextInput aria-label="Find a bot" placeholder="Find a bot" value={wanted} onChange={setWanted} className="min-w-32 flex-1" />
        {outdated.length > 1 && <Button icon={RefreshCw} onClick={() => botManager.refreshAllPinnedBotsFromMarket().then(() => onStatus("Your bots are up to date."))}>Update all</Button>}
        {view === "local" && <FacesForAll onStatus={onStatus} />}
        {view === "local" && <VoicesForAll onStatus={onStatus} />}
        {view === "local" && <FileButton accept=".daravor" onFiles={(files) => void take(files)}>Open a sealed bot</FileButton>}
      </div>
      {shown.length === 0 && (wanted.trim() || view === "official"
        ? <EmptyState icon={SearchX}>No bot goes by this name. Try another word.</EmptyState>
        : <EmptyState icon={Bot} action={<Button kind="primary" icon={Plus} onClick={onNew}>New bot</Button>}>Make a bot of your own, or ask for one in the chat.</EmptyState>)}
      <ul aria-label="Bots" className="grid gap-2 grid-cols-[repeat(auto-fill,minmax(19rem,1fr))]">
        {shown.map((bot) => (
          <li key={bot.id} className="flex items-start gap-3 rounded-control border border-line bg-raised p-3">
            <BotIcon bot={bot} size="large" />
            <div className="min-w-0 flex-1">
              <p className="flex items-center gap-2">
                <span className="min-w-0 truncate font-semibold">{bot.name}</span>
                {bot.sealedDaravorBase64 && <Pill>Sealed</Pill>}
                {bot.bountyStatus === "pending_review" && <Pill tone="waiting">In review</Pill>}
              </p>
              <p className="line-clamp-2 text-soft">{bot.shortDescription || bot.badge}</p>
              {bot.cloudAuthor && bot.cloudAuthor !== studiosHandle && (
                <p className="truncate text-label text-soft">
                  {`By ${bot.cloudAuthor}`}
                  {bot.cloudPublished && ` · Installs: ${(bot.cloudInstallsCount ?? 1).toLocaleString()}`}
                </p>
              )}
              <div className="mt-2 flex flex-wrap gap-2">
                <Button size="small" icon={MessageSquare} onClick={() => onSelect(bot.id)}>Chat</Button>
                {bot.hasMarketUpdate && <Button size="small" icon={RefreshCw} onClick={() => botManager.refreshBotFromMarket(bot.id, false).then(({ summary }) => onStatus(summary))}>Update</Button>}
                {!bot.pinnedToSidebar && <Button size="small" kind="quiet" icon={Pin} onClick={() => botManager.dockBotToSidebar(bot.id)}>Add to my list</Button>}
              </div>
            </div>
            <Menu
              align="end"
              trigger={<IconButton icon={Ellipsis} size="small" label={`More for ${bot.name}`} />}
              entries={[
                ...(isOwnBot(bot) && !bot.sealedDaravorBase64 ? [{ label: "Offer it to others…", icon: PackagePlus, ...(isCloudGatewayConnected() ? {} : noMarket), onSelect: () => setPublishing(bot) }] : []),
                ...botActions(bot, (dialog) => setOpen({ botId: bot.id, dialog })),
              ]}
            />
          </li>
        ))}
      </ul>
      {submissions.length > 0 && <Submissions submissions={submissions} onStatus={onStatus} />}
      {publishing && <PublishDialog bot={publishing} onClose={(status) => {
        // The dialog goes first, whatever came of it. A text comes along only when there is
        // something to tell, so closing it without one leaves the last status in place.
        setPublishing(null);
        if (status) onStatus(status);
      }} />}
      {botInDialog && <BotDialogs bot={botInDialog} open={open.dialog} onClose={() => setOpen(null)} />}
    </>
  );
}

/** They come as the market has them. */
const textsIn = (submission: unknown) =>
  Object.fromEntries(Object.entries(submission ?? {}).filter(([, value]) => typeof value === "string")) as Partial<Record<string, string>>;

/** Only those who look after the market get any. */
function Submissions({ submissions, onStatus }: { submissions: readonly unknown[]; onStatus: (text: string) => void }) {
  // The row isn't taken out here: the list shows what `pendingBountySubmissions` holds, and
  // changes when that does. The market's answer is passed on as the status.
  const decide = (botId: string, decision: string) => botManager.reviewBountySubmission(botId, decision).then(({ message }) => onStatus(message));
  return (
    <section className="flex flex-col gap-2">
      <h3 className="caps pt-2">Waiting for review</h3>
      {submissions.map((submission, index) => {
        // Each default may use the names to its left, so their order matters. With only an `id` of
        // "b7", `botId` and `name` are both "b7"; with a `botId` of "tea" as well, both are "tea".
        // An `id` that comes as a number was dropped by `textsIn` and counts as missing.
        const { id = "", botId = id, name = botId, description = "" } = textsIn(submission);
        // Without an id there is nothing to decide on, and React draws nothing for the empty text
        // that is returned. The index in the key keeps two submissions of the same bot apart.
        return botId && (
          <div key={`${botId} ${index}`} className="flex items-start gap-2">
            <div className="min-w-0 flex-1">
              <p className="font-medium">{name}</p>
              <p className="text-soft">{description}</p>
            </div>
            <Button size="small" onClick={() => decide(botId, "reject")}>Reject</Button>
            <Button size="small" onClick={() => decide(botId, "approve")}>Approve</Button>
          </div>
        );
      })}
    </section>
  );
}
