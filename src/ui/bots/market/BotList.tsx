import { Ellipsis, PackagePlus, Pin } from "lucide-react";
import { Suspense, useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { BotIcon } from "../../chat/sidebar/BotIcon.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { FileButton } from "../../kit/controls/FileButton.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { lazyPart } from "../../kit/lazy-part.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { botActions } from "../bot-actions.ts";
import { DeleteBotDialog } from "../DeleteBotDialog.tsx";
import { FacesForAll } from "./FacesForAll.tsx";
import { PublishDialog } from "./PublishDialog.tsx";

const BotStudio = lazyPart(() => import("../../chat/studios/BotStudio.tsx").then((module) => module.BotStudio));

export type ViewChoice = "official" | "local";

interface BotListProps {
  view: ViewChoice;
  onView: (view: ViewChoice) => void;
  onStatus: (text: string) => void;
  onSelect: (botId: string) => void;
}

/** The bots that come with the studio or from the market, and the owner's own. */
export function BotList({ view, onView, onStatus, onSelect }: BotListProps) {
  const bots = useServiceState(botManager, (state) => state.bots);
  const submissions = useServiceState(botManager, (state) => state.pendingBountySubmissions);
  const [wanted, setWanted] = useState("");
  const [publishing, setPublishing] = useState<BotRecord | null>(null);
  const [inStudio, setInStudio] = useState("");
  const [deleting, setDeleting] = useState<BotRecord | null>(null);
  const isOwn = ({ isOfficial, isSelfProgrammed, sealedDaravorBase64 }: BotRecord) => !isOfficial && (isSelfProgrammed || sealedDaravorBase64 !== undefined);
  const shown = bots.filter((bot) => isOwn(bot) === (view === "local")
    && `${bot.name} ${bot.shortDescription} ${bot.category}`.toLowerCase().includes(wanted.trim().toLowerCase()));

  async function take([file]: File[]) {
    if (!file) return;
    const imported = await botManager.importSealedDaravorPackage(await file.text());
    onStatus(imported.ok ? `${imported.bot.name} is one of your bots now. It may use safe tools only, until you allow more.` : imported.error);
    if (imported.ok) onView("local");
  }

  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <SegmentedControl<ViewChoice> label="Which bots" options={[{ value: "official", label: "Official" }, { value: "local", label: "My own" }]} value={view} onChange={onView} />
        <TextInput aria-label="Find a bot" placeholder="Find a bot" value={wanted} onChange={setWanted} className="min-w-40 flex-1" />
        {view === "local" && <FacesForAll onStatus={onStatus} />}
        {view === "local" && <FileButton accept=".daravor" onFiles={(files) => void take(files)}>Sealed bot</FileButton>}
      </div>
      {shown.length === 0 && <EmptyState icon={PackagePlus}>{view === "local" ? "Make a bot of your own, or ask the chat for one." : "No bot is called so."}</EmptyState>}
      <ul aria-label="Bots" className="grid gap-2 grid-cols-[repeat(auto-fill,minmax(19rem,1fr))]">
        {shown.map((bot) => (
          <li key={bot.id} className="flex items-start gap-3 rounded-control border border-line bg-raised p-3">
            <BotIcon bot={bot} size="large" />
            <div className="min-w-0 flex-1">
              <p className="flex items-center gap-2">
                <button type="button" onClick={() => onSelect(bot.id)} className="min-w-0 truncate text-left font-semibold hover:underline">{bot.name}</button>
                {bot.hasMarketUpdate && <Pill tone="waiting">Update</Pill>}
                {bot.bountyStatus === "pending_review" && <Pill tone="waiting">In review</Pill>}
              </p>
              <p className="line-clamp-2 text-soft">{bot.shortDescription || bot.badge}</p>
              {!bot.pinnedToSidebar && <Button size="small" icon={Pin} className="mt-2" onClick={() => void botManager.dockBotToSidebar(bot.id)}>Add to my list</Button>}
            </div>
            <Menu
              align="end"
              trigger={<IconButton icon={Ellipsis} size="small" label={`More for ${bot.name}`} />}
              entries={[
                ...(isOwn(bot) && !bot.sealedDaravorBase64 ? [{ label: "Offer it to others…", icon: PackagePlus, onSelect: () => setPublishing(bot) }] : []),
                ...botActions(bot, { onStudio: () => setInStudio(bot.id), onDelete: () => setDeleting(bot) }),
              ]}
            />
          </li>
        ))}
      </ul>
      {submissions.length > 0 && <Submissions submissions={submissions} onStatus={onStatus} />}
      {publishing && <PublishDialog bot={publishing} onClose={(status) => {
        setPublishing(null);
        if (status) onStatus(status);
      }} />}
      <Suspense>{inStudio && <BotStudio botId={inStudio} onClose={() => setInStudio("")} />}</Suspense>
      <DeleteBotDialog bot={deleting} onClose={() => setDeleting(null)} />
    </>
  );
}

/** They come as the market has them. */
const textsIn = (submission: unknown) =>
  Object.fromEntries(Object.entries(submission ?? {}).filter(([, value]) => typeof value === "string")) as Partial<Record<string, string>>;

/** Only those who look after the market get any. */
function Submissions({ submissions, onStatus }: { submissions: readonly unknown[]; onStatus: (text: string) => void }) {
  const decide = (botId: string, decision: string) => void botManager.reviewBountySubmission(botId, decision).then(({ message }) => onStatus(message));
  return (
    <section className="flex flex-col gap-2">
      <h3 className="caps pt-2">Waiting for review</h3>
      {submissions.map((submission, index) => {
        const { id = "", botId = id, name = botId, description = "" } = textsIn(submission);
        return botId && (
          <div key={`${botId} ${index}`} className="flex items-center gap-2">
            <p className="min-w-0 flex-1 truncate">{name} <span className="text-soft">{description}</span></p>
            <Button size="small" onClick={() => decide(botId, "reject")}>Reject</Button>
            <Button size="small" kind="primary" onClick={() => decide(botId, "approve")}>Approve</Button>
          </div>
        );
      })}
    </section>
  );
}
