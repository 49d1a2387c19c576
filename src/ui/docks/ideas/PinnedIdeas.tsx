/*
 * Lists the ideas pinned to one section in a fold, and lets each be built from there unless it is
 * already in work. The store picks them out by the section's slug, and a status that changes while
 * an idea is built comes back through that store.
 */
import { Hammer } from "lucide-react";
import { useEffect } from "react";
import { ideaBucketStore } from "#workbench/ideas/idea-bucket-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Fold } from "../../kit/layout/Fold.tsx";
import { sendPanelPrompt } from "../app/send-panel-prompt.ts";
import { promoteIdea } from "./idea-actions.ts";

/** What the owner has in mind for a section. */
export function PinnedIdeas({ cwd, slug }: { cwd: string; slug: string }) {
  const ideas = useServiceState(ideaBucketStore, () => ideaBucketStore.getPinnedIdeasForSection(slug));
  useEffect(() => void ideaBucketStore.refresh(cwd), [cwd]);
  // Stands after both hooks, since React needs the same hooks at each render. The refresh thus
  // runs even while there is nothing to show, and the fold appears once ideas arrive.
  if (ideas.length === 0) return null;
  return (
    <Fold label={`Ideas (${ideas.length})`}>
      <ul className="-mt-2 flex flex-col gap-2 pb-2 pl-5">
        {ideas.map((card) => (
          <li key={card.id} className="flex items-start gap-2">
            <div className="min-w-0 flex-1">
              <p>{card.title}</p>
              {card.note && <p className="whitespace-pre-wrap wrap-anywhere text-soft">{card.note}</p>}
            </div>
            {card.status === "building" ? (
              <span className="text-soft">In work</span>
            ) : (
              <Button size="small" icon={Hammer} onClick={() => promoteIdea(cwd, card, sendPanelPrompt)}>Build it</Button>
            )}
          </li>
        ))}
      </ul>
    </Fold>
  );
}
