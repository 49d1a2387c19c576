/*
 * Shows ready-made setups as cards, each a main model together with the models for the other kinds
 * of work. Setups whose main model is already offered higher up are filtered out first. A card
 * compares its setup with the shared view to pick one badge, a look and a button text. Its button
 * passes the model, the title and the role pins to chooseLocalModel, and progress returns through
 * the view.
 */
import { Button } from "../../../../kit/controls/Button.tsx";
import { classes } from "../../../../kit/classes.ts";
import { Pill } from "../../../../kit/signs/Pill.tsx";
import { ProgressBar } from "../../../../kit/signs/ProgressBar.tsx";
import type { Tone } from "../../../../kit/tone.ts";
import { chooseLocalModel } from "../local-brain-actions.ts";
import { isSameModel, useLocalBrain, type LocalBrainView } from "../use-local-brain.ts";
import { recommendedSetups, type RecommendedSetup } from "./card-tables.ts";

/** A model with the right one beside it for each kind of work. */
export function RecommendedSetups() {
  const brain = useLocalBrain();
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(260px,100%),1fr))] gap-2">
      {recommendedSetups.filter(({ modelId }) => !brain.isOfferedAbove(modelId)).map((setup) => (
        <SetupCard key={setup.key} setup={setup} brain={brain} />
      ))}
    </ul>
  );
}

function SetupCard({ setup, brain }: { setup: RecommendedSetup; brain: LocalBrainView }) {
  const { modelId, title, subtitle, minRamGb, downloadSize, vramNote, badges, summary, rolePins } = setup;
  const { bestMatch, ramGb } = brain.profile;
  const isOnDisk = brain.isInstalled(modelId);
  // The model must be on disk as well as named for the chat, because a name alone can be there
  // before any download.
  const isActive = isOnDisk && isSameModel(modelId, brain.chatModel);
  const isBestMatch = isSameModel(modelId, bestMatch);
  // The limit is inclusive: a machine with 16 GB meets a minimum of 16, one with 12 doesn't. A
  // shortfall only changes the badge and dims the card; the button still works.
  const isSupported = ramGb >= minRamGb;
  // True for the one card whose model is being set up. The button of every card is disabled
  // meanwhile, but only this one shows the bar.
  const isRunning = brain.setup?.model === modelId;
  // Tone and text are chosen as a pair, and the first match wins: active, best match, enough
  // memory, too little. A best match therefore never shows a memory warning, even where ramGb is
  // below the minimum.
  const [tone, badge]: [Tone, string] = isActive
    ? ["done", "✓ ACTIVE"]
    : isBestMatch
      ? ["done", "★ BEST MATCH"]
      : isSupported ? ["neutral", "🟢 Supported"] : ["waiting", `Needs ${minRamGb}GB+ RAM`];

  return (
    <li
      className={classes(
        "flex flex-col gap-2 rounded-control border p-3",
        isActive ? "border-accent/50 bg-accent/5" : "border-line bg-raised",
        !(isActive || isBestMatch || isSupported) && "text-soft",
      )}
    >
      <div className="flex items-start gap-2">
        <div className="min-w-0 flex-1">
          <h3 className="font-semibold">{title}</h3>
          <p className="text-soft">{subtitle}</p>
        </div>
        <Pill tone={tone}>{badge}</Pill>
      </div>
      <p className="flex-1">{summary}</p>
      <p className="text-label text-soft">
        <span className="font-mono">{modelId}</span> · {downloadSize} • {vramNote} · Min RAM: {minRamGb} GB
        {isOnDisk && " · 🟢 On Disk"}
      </p>
      <div className="flex flex-wrap gap-1">
        {badges.map((text) => (
          <Pill key={text}>{text}</Pill>
        ))}
      </div>
      {isRunning && <ProgressBar label={`Setting up ${modelId}`} value={(brain.setup?.percent ?? 0) / 100} />}
      <Button disabled={brain.setup !== null} onClick={() => void chooseLocalModel(modelId, title, rolePins)}>
        {isRunning
          ? "⏳ Automated Setup Running..."
          : isActive ? "✓ Active Setup" : isOnDisk ? "⚡ 1-Click Activate (Instant)" : "⚡ 1-Click Automated Setup"}
      </Button>
    </li>
  );
}
