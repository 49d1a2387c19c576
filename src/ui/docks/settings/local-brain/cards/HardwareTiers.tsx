/*
 * Lists the hardware tiers with the usual model of each and marks the owner's own. HardwareTiers
 * reads the local brain view once and gives it to each card. A card works out from it whether its
 * model can be chosen, and is then a button that calls chooseLocalModel; otherwise it is plain
 * text with the same content.
 */
import { classes } from "../../../../kit/classes.ts";
import { Pill } from "../../../../kit/signs/Pill.tsx";
import { chooseLocalModel } from "../local-brain-actions.ts";
import { isSameModel, useLocalBrain, type LocalBrainView } from "../use-local-brain.ts";
import { hardwareTiers, type HardwareTierEntry } from "./card-tables.ts";

/** The usual model for each class of machine. */
export function HardwareTiers() {
  const brain = useLocalBrain();
  return (
    <ul className="flex flex-col gap-1">
      {hardwareTiers.map((tier) => (
        <li key={tier.tierId}>
          <TierCard tier={tier} brain={brain} />
        </li>
      ))}
    </ul>
  );
}

function TierCard({ tier, brain }: { tier: HardwareTierEntry; brain: LocalBrainView }) {
  const { tierId, tierNumber, shortTitle, ramSpec, targetDevices, defaultModel } = tier;
  const { activeOllamaModel, recommendedOllamaModel } = brain.profile;
  // Marks the machine's own tier. It changes only the look; the models of other tiers can be
  // chosen as well.
  const isOwners = brain.profile.tierId === tierId;
  // The two lowest tiers carry the words "no local model" in place of a model id. This check keeps
  // those words from being passed on as a model to set up.
  const hasModel = tierNumber >= 2;
  const isInstalled = brain.isInstalled(defaultModel);
  // False for two different reasons: the tier has no model, or the same model is already offered
  // higher up. Only the second shows "Offered above".
  const isSelectable = hasModel && !brain.isOfferedAbove(defaultModel);
  // The host names a model before there is any.
  const isActive = isSelectable && isInstalled && isSameModel(activeOllamaModel || recommendedOllamaModel, defaultModel);
  // Active wins over the owner's tier, so a card that is both gets the accent border and still
  // keeps its "YOUR PC" pill.
  const look = classes(
    "flex w-full items-center gap-3 rounded-control border px-3 py-2 text-left",
    isActive ? "border-accent/50 bg-accent/5" : isOwners ? "border-line-strong bg-raised" : "border-line text-soft",
  );
  const content = (
    <>
      <span className="min-w-0 flex-1">
        <span className="flex flex-wrap items-center gap-2 font-medium">
          {shortTitle}
          {isOwners && <Pill tone="done">★ YOUR PC</Pill>}
        </span>
        <span className="block text-label text-soft">
          {ramSpec} · {targetDevices} · <span className={hasModel ? "font-mono" : undefined}>{defaultModel}</span>
        </span>
      </span>
      {hasModel && !isSelectable && <span className="whitespace-nowrap">Offered above</span>}
      {isSelectable && (
        <span className="font-medium whitespace-nowrap">
          {isActive ? "✓ Active" : isInstalled ? "🟢 Swap" : "⬇️ Setup"}
        </span>
      )}
    </>
  );

  // A card without an action is no button, so the keyboard doesn't stop at it. The others are
  // disabled during any setup, not just their own.
  if (!isSelectable) return <div className={look}>{content}</div>;
  return (
    <button
      type="button"
      disabled={brain.setup !== null}
      onClick={() => void chooseLocalModel(defaultModel, shortTitle)}
      className={classes(look, "transition-colors hover:border-faint hover:text-strong disabled:pointer-events-none disabled:opacity-40")}
    >
      {content}
    </button>
  );
}
