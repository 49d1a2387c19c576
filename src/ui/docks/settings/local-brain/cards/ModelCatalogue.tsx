/*
 * Lists the whole model catalogue with a rating of how well each model fits the machine.
 * ModelCatalogue reads the local brain view once, and each row derives from it whether its model
 * is installed, active or being downloaded. Rows keep no state of their own: they start a setup or
 * a selection through the shared actions and show the result when the view changes. The rating
 * only colours a chip and blocks nothing.
 */
import { Ellipsis } from "lucide-react";
import { localModelCatalogue, type LocalModelCatalogEntry } from "#models/local/local-model-catalogue.ts";
import { rateModelFit } from "#models/local/model-selection.ts";
import { classes } from "../../../../kit/classes.ts";
import { Button } from "../../../../kit/controls/Button.tsx";
import { IconButton } from "../../../../kit/controls/IconButton.tsx";
import { Menu } from "../../../../kit/overlays/Menu.tsx";
import { Pill } from "../../../../kit/signs/Pill.tsx";
import { ProgressBar } from "../../../../kit/signs/ProgressBar.tsx";
import type { Tone } from "../../../../kit/tone.ts";
import { runOneClickModelSetup, setActiveLocalBrain } from "../local-brain-actions.ts";
import { isSameModel, useLocalBrain, type LocalBrainView } from "../use-local-brain.ts";

/** Every model that the studio knows, with how well it fits this machine. */
export function ModelCatalogue() {
  const brain = useLocalBrain();
  return (
    <ul className="flex flex-col divide-y divide-line">
      {localModelCatalogue.map((entry) => (
        <CatalogueEntry key={entry.id} entry={entry} brain={brain} />
      ))}
    </ul>
  );
}

function CatalogueEntry({ entry, brain }: { entry: LocalModelCatalogEntry; brain: LocalBrainView }) {
  const { id, name, paramsBadge, isMultimodal, isSparseMoe, downloadSize, minRamGb, recommendedVramGb, bestFor, description } = entry;
  const { setup, localModel, chatModel, profile } = brain;
  // Decides between the "Select" and "Pull" buttons, and between the two entries of the menu.
  const isInstalled = brain.isInstalled(id);
  // The settings name a model before the owner has any.
  const isActive = isSameModel(localModel || profile.activeOllamaModel, id) && (isInstalled || isSameModel(chatModel, id));
  // Compares the exact id, so only the row whose id the setup was started with shows progress.
  // When this is true, setup can't be null, which is why its percent is read below without a
  // check.
  const isPulling = setup?.model === id;
  // The rating gets a copy of the profile in which the best match replaces the recommended model,
  // so the star here falls on the same model as in the other cards. The profile itself stays as it
  // is.
  const fit = fitChips[rateModelFit(entry, { ...profile, recommendedOllamaModel: profile.bestMatch }).status];
  // Serves the download and the update alike: for an installed model the menu runs the same setup
  // again. Both places are disabled while any setup runs, since the view holds only one.
  const pull = () => void runOneClickModelSetup(id);
  // Starts no setup, so it stays available during one. For a model that isn't installed it can be
  // reached only through the menu.
  const select = () => void setActiveLocalBrain(id);

  // The controls depend on the state: a model offered higher up gets a note in place of its main
  // button but keeps its menu, so it can still be updated or selected from here.
  return (
    <li className={classes("flex flex-wrap items-center gap-x-4 gap-y-2 py-3", isActive && "-mx-3 rounded-control bg-accent/5 px-3")}>
      <div className="min-w-56 flex-1">
        <h3 className="flex flex-wrap items-center gap-x-2 gap-y-1 font-semibold">
          {name}
          <Pill>{paramsBadge}</Pill>
          <Pill tone={fit.tone}>{fit.text(minRamGb)}</Pill>
        </h3>
        <p>
          {bestFor} — <span className="text-soft">{description}</span>
        </p>
        <p className="text-label text-soft">
          <span className="font-mono">{id}</span> • {downloadSize} • Min {minRamGb}GB RAM •{" "}
          {isInstalled ? "🟢 Installed on SSD" : `VRAM: ~${recommendedVramGb}GB`}
          {isMultimodal && " • 👁️ Vision"}
          {isSparseMoe && " • ⚡ MoE"}
        </p>
        {isPulling && (
          <div className="pt-2">
            <ProgressBar label={`Setting up ${id}`} value={setup.percent / 100} />
          </div>
        )}
      </div>
      <div className="flex items-center gap-1">
        {brain.isOfferedAbove(id) ? (
          <span className="text-soft">Offered above</span>
        ) : isInstalled ? (
          <Button onClick={select}>{isActive ? "✓ Active" : "Select"}</Button>
        ) : (
          <Button disabled={setup !== null} onClick={pull}>
            {isPulling ? "Downloading..." : `⬇️ Pull (${downloadSize})`}
          </Button>
        )}
        <Menu
          align="end"
          trigger={<IconButton icon={Ellipsis} label={`More for ${name}`} />}
          entries={[
            isInstalled
              ? { label: isPulling ? "Downloading..." : "🔄 Update", onSelect: pull, isDisabled: setup !== null }
              // For a server that loads its models by itself.
              : { label: "Select without a download", onSelect: select },
          ]}
        />
      </div>
    </li>
  );
}

/**
 * Keyed by the status type of rateModelFit, so a new status without a chip here fails the type
 * check. The text is a function because one chip needs a number: with 24 it reads "Needs 24GB",
 * while the others ignore it. Rows read this table only while rendering, when the module has long
 * been evaluated, so it may stand below them.
 */
const fitChips: Record<ReturnType<typeof rateModelFit>["status"], { tone: Tone; text: (minRamGb: number) => string }> = {
  recommended_exact: { tone: "done", text: () => "★ Best Match" },
  runs_great: { tone: "done", text: () => "🟢 Runs Fast" },
  tight_fit: { tone: "waiting", text: () => "🟡 Fits RAM" },
  too_heavy: { tone: "failed", text: (minRamGb) => `Needs ${minRamGb}GB` },
};
