/*
 * Lists the ideas of one project, or those for any app, narrowed by tray, with a form above for
 * adding one. The cards and the chosen scope come from the shared store, while the tray is local
 * to the panel. Small edits go to the store as whole cards and return through its state, so the
 * list keeps no copy of its own. Capturing, building and deleting go through the shared idea
 * actions instead.
 */
import { Ellipsis, Hammer, Lightbulb, Pin, Star, Trash2 } from "lucide-react";
import { useEffect, useState } from "react";
import { siteNamed } from "#common/net/address.ts";
import { shownAddress } from "#common/net/shown-address.ts";
import type { IdeaCard, IdeaScope } from "#common/operations/idea-operations.ts";
import { ideaBucketStore } from "#workbench/ideas/idea-bucket-store.ts";
import { openWebLink } from "../../chat/media/web-link-opener.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { useHostLost } from "../../kit/hooks/use-host-lost.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import type { Tone } from "../../kit/tone.ts";
import type { SendPanelPrompt } from "../app/send-panel-prompt.ts";
import { TargetEngineSelect } from "../app/TargetEngineSelect.tsx";
import { GoldMarkup } from "./GoldMarkup.tsx";
import { captureIdea, deleteIdea, promoteIdea, type IdeaSection, type TrayFilter } from "./idea-actions.ts";
import { NewIdeaForm } from "./NewIdeaForm.tsx";

interface IdeaBucketPanelProps {
  cwd: string;
  /**
   * The form offers these, and capturing looks up the title of the chosen slug in them.
   */
  sections: readonly IdeaSection[];
  /**
   * promoteIdea puts the idea's prompt to a chat with it, and learns from its answer whether the
   * idea was taken.
   */
  onSendPrompt: SendPanelPrompt;
}

/**
 * A status that isn't named here, such as pinned or unassigned, gives undefined and so gets no
 * pill.
 */
const states: Partial<Record<IdeaCard["status"], { label: string; tone: Tone }>> = {
  building: { label: "In work", tone: "running" },
  shipped: { label: "Done", tone: "done" },
};

/** What the owner wants to have in his app some day. */
export function IdeaBucketPanel({ cwd, sections, onSendPrompt }: IdeaBucketPanelProps) {
  // Until loaded is set, an empty list shows no hint, as the ideas may still be on their way.
  const { scope, projectCards, globalCards, loaded } = useServiceState(ideaBucketStore);
  // Capturing gets this too: an idea noted while Later is shown lands in Later and so stays in
  // view. Under All, it depends on whether a section was chosen.
  const [tray, setTray] = useState<TrayFilter>("all");
  // Also hands over what was noted down without it.
  const isHostLost = useHostLost();
  // An effect may return nothing but a cleanup function, so void drops the promise. The store is
  // asked again when the project changes, and both when the host is lost and when it is back.
  useEffect(() => void ideaBucketStore.refresh(cwd), [cwd, isHostLost]);
  // The scope picks the list and the tray then thins it out, so the hint for an empty list also
  // shows when just the chosen tray is empty.
  const cards = (scope === "global" ? globalCards : projectCards).filter((card) => tray === "all" || card.tray === tray);
  // Lays the change over the card as it was rendered and saves it whole, under the card's own
  // scope. Starring an idea, for example, sends its title, note and markup along unchanged.
  const save = (card: IdeaCard, change: Partial<IdeaCard>) => void ideaBucketStore.saveCard({ cwd, scope: card.scope, card: { ...card, ...change } });

  return (
    <div className="flex min-h-0 flex-1 flex-col overflow-y-auto">
      <div className="flex flex-wrap items-center gap-2 px-3 pt-3">
        <SegmentedControl<IdeaScope>
          label="For which app"
          options={[{ value: "project", label: "This app" }, { value: "global", label: "Any app" }]}
          value={scope}
          onChange={(next) => ideaBucketStore.setScope(next)}
        />
        <SegmentedControl<TrayFilter>
          label="Tray"
          options={[{ value: "all", label: "All" }, { value: "inbox", label: "New" }, { value: "section_edits", label: "For a section" }, { value: "later", label: "Later" }]}
          value={tray}
          onChange={setTray}
        />
        <TargetEngineSelect />
      </div>
      <NewIdeaForm cwd={cwd} sections={sections} onCapture={(idea) => captureIdea(cwd, idea, tray, sections)} />
      {cards.length === 0 && loaded && <EmptyState icon={Lightbulb}>Keep an idea here with a picture or an example, and have it built when its time comes.</EmptyState>}
      <ul aria-label="Ideas" className="flex flex-col gap-2 p-3">
        {cards.map((card) => {
          // The status from before an idea was done isn't kept, so "Not done yet" works it out:
          // pinned if the card has a section slug, else unassigned. Bringing a card back from
          // Later does the same with its tray, going by the section's title.
          const { id, title, note, sourceUrl, imageDataUrl, goldMarkup, pinnedSectionTitle, starred, status } = card;
          const state = states[status];
          return (
            <li key={id}>
              <Card
                title={title}
                aside={(
                  <span className="flex items-center gap-1">
                    {state && <Pill tone={state.tone}>{state.label}</Pill>}
                    {pinnedSectionTitle && <Pill icon={Pin}>{pinnedSectionTitle}</Pill>}
                    <IconButton icon={Star} size="small" label="Important" isPressed={starred} onClick={() => save(card, { starred: !starred })} />
                    <Menu
                      align="end"
                      trigger={<IconButton icon={Ellipsis} size="small" label={`More for ${title}`} />}
                      entries={[
                        card.tray === "later"
                          ? { label: "Bring it back", onSelect: () => save(card, { tray: pinnedSectionTitle ? "section_edits" : "inbox" }) }
                          : { label: "Keep it for later", onSelect: () => save(card, { tray: "later" }) },
                        { label: status === "shipped" ? "Not done yet" : "Done", onSelect: () => save(card, { status: status !== "shipped" ? "shipped" : card.pinnedSectionSlug ? "pinned" : "unassigned" }) },
                        "line",
                        { label: "Delete", icon: Trash2, onSelect: () => void deleteIdea(cwd, card) },
                      ]}
                    />
                  </span>
                )}
                buttons={status !== "shipped" && <Button size="small" icon={Hammer} onClick={() => promoteIdea(cwd, card, onSendPrompt)}>{status === "building" ? "Build it again" : "Build it"}</Button>}
              >
                <div className="flex flex-col items-start gap-2">
                  {note && <p className="whitespace-pre-wrap wrap-anywhere">{note}</p>}
                  {sourceUrl && (
                    <a href={sourceUrl} target="_blank" rel="noreferrer" onClick={(event) => openWebLink(sourceUrl, event)} className="relative text-accent hover:underline">
                      {shownAddress(siteNamed(sourceUrl))}
                    </a>
                  )}
                  {imageDataUrl && <div className="w-full max-w-80"><GoldMarkup imageDataUrl={imageDataUrl} label={title} markup={goldMarkup} onChange={(markup) => save(card, { goldMarkup: markup })} /></div>}
                </div>
              </Card>
            </li>
          );
        })}
      </ul>
    </div>
  );
}
