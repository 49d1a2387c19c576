/*
 * Switches between two views on whether the bot manager's state holds a played window: without
 * one, the owner picks a window and a mode; with one, the view shows boss health, time left and
 * the last captured frame. Starting and stopping both go through the companion's setPlayMode, and
 * the view changes when the manager's state does, not on the click itself. The list of windows
 * comes from the desktop shell and is fetched on mount and on request.
 */
import { Play, RefreshCw, Square } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import type { GameCompanion } from "#bots/game/game-companion.ts";
import type { PlayMode } from "#bots/game/game-state.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { GameWindow } from "#common/operations/game-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { SegmentedControl } from "../../../kit/fields/SegmentedControl.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { StatusLine } from "../../../kit/layout/StatusLine.tsx";
import { ProgressBar } from "../../../kit/signs/ProgressBar.tsx";

const modes: readonly { value: PlayMode; label: string }[] = [
  { value: "manual_copilot", label: "Only watch" },
  { value: "rotation_assist", label: "Press my skills" },
  { value: "full_autoplay", label: "Play for me" },
];
const notes: Readonly<Record<PlayMode, string>> = {
  manual_copilot: "It calls out the boss's health and dangers on the ground, and presses nothing.",
  rotation_assist: "It also presses your skills and steps out of danger, once the game is in front. Switch to another window, and it stops.",
  full_autoplay: "It also walks, once the game is in front. Switch to another window, and it stops.",
};

/**
 * The callouts belong to the parent, which also receives callouts from other sections; this one
 * shows them and passes onCallOut on to the companion.
 */
interface PlaySectionProps {
  companion: GameCompanion;
  callouts: readonly string[];
  onCallOut: (text: string) => void;
}

/** Starts and ends a session of play, and shows what the co-pilot sees in it. */
export function PlaySection({ companion, callouts, onCallOut }: PlaySectionProps) {
  // playMode is the mode of the running session, while the local mode further down is just the
  // choice for the next start.
  const { playMode, playedWindow, liveDps: seen } = useServiceState(botManager);
  const { windows, error, refresh } = useGameWindows();
  // Stays null until the owner picks a window, and holds the id as text because the select's
  // values are strings. While it is null, or names a window that is gone from the list, the choice
  // falls back to a guess from the game's title.
  const [chosenId, setChosenId] = useState<string | null>(null);
  const [mode, setMode] = useState<PlayMode>("manual_copilot");
  const [isStarting, setIsStarting] = useState(false);

  // The guess goes from strict to loose: the whole title first, then its first word if that is
  // longer than three letters. For a game called "Stonefall Online", a window named "Stonefall"
  // fails the first test and passes the second; for "The Long Road" the word "the" is never tried
  // alone.
  const title = companion.getActiveGameProfile().gameTitle.toLowerCase();
  const [firstWord = ""] = title.split(" ");
  // Both sides are in lower case, so capitals don't matter, and the first match in the shell's
  // order wins.
  const windowWith = (words: string) => windows.find((window) => window.title.toLowerCase().includes(words));
  // "The" stands in many windows.
  const chosen = windows.find(({ id }) => String(id) === chosenId) ?? windowWith(title) ?? (firstWord.length > 3 ? windowWith(firstWord) : undefined);

  // The third argument is what sets this call apart from the one behind Stop: here a window goes
  // along, there none does. The button stays busy until the companion has answered.
  async function start() {
    if (!chosen) return;
    setIsStarting(true);
    await companion.setPlayMode(mode, onCallOut, chosen);
    setIsStarting(false);
  }

  // The manager's state outlives this component, so a session already running is shown as such
  // when the section mounts.
  if (playedWindow) {
    // Null means that no boss is seen, which differs from 0, a boss with no health left; hence the
    // checks against null below. At 42.6 the text reads "Boss 43%" and the bar gets 0.426.
    const health = seen.activeBossHpPct;
    return (
      <section aria-label="Play" className="grid grid-cols-[repeat(auto-fit,minmax(18rem,1fr))] items-start gap-4">
        <div className="flex min-w-0 flex-col gap-3">
          <StatusLine tone="running">{`${playMode === "manual_copilot" ? "Watching" : "Playing along in"} ${playedWindow.title}`}</StatusLine>
          <p className="tabular-nums">
            {health === null ? "No boss in sight" : `Boss ${Math.round(health)}%`}
            {seen.estimatedBossTtkSec !== null && <span className="text-soft">{` · about ${seen.estimatedBossTtkSec} s left`}</span>}
          </p>
          {health !== null && <ProgressBar label="Boss's health" value={health / 100} tone="failed" />}
          <Button kind="primary" icon={Square} className="w-fit" onClick={() => void companion.setPlayMode("manual_copilot", onCallOut)}>Stop</Button>
          <Callouts callouts={callouts} />
        </div>
        {seen.lastCapturedFrameDataUrl && <img src={seen.lastCapturedFrameDataUrl} alt="What the co-pilot sees" className="w-full rounded-control border border-line" />}
      </section>
    );
  }
  return (
    <section aria-label="Play" className="flex flex-col gap-3">
      <Field label="The game's window" error={error} hint={windows.length > 0 ? "It sees this window and no other." : "Start the game, then look again."}>
        <Select
          options={windows.map(({ id, title }) => ({ value: String(id), label: title }))}
          value={chosen ? String(chosen.id) : null}
          onChange={setChosenId}
        />
      </Field>
      <SegmentedControl label="What it does" options={modes} value={mode} onChange={setMode} />
      <p className="text-soft">{notes[mode]}</p>
      <div className="flex gap-2">
        <Button kind="primary" icon={Play} disabled={!chosen} isBusy={isStarting} onClick={() => void start()}>Start</Button>
        <Button icon={RefreshCw} onClick={refresh}>Look for windows again</Button>
      </div>
      <Callouts callouts={callouts} />
    </section>
  );
}

function Callouts({ callouts }: { callouts: readonly string[] }) {
  // Keys count from the oldest end, because new entries come in at the front. As three callouts
  // grow to four, the new one gets key 4 and the others keep 3, 2 and 1, so React adds one element
  // and leaves the rest in place.
  return (
    <ol aria-label="What it said" aria-live="polite" className="flex flex-col gap-1">
      {callouts.map((text, index) => <li key={callouts.length - index} className={index > 0 ? "text-soft" : undefined}>{text}</li>)}
    </ol>
  );
}

/**
 * Without a shell bridge, or with one that can't list windows, refresh does nothing and the list
 * stays empty with no error.
 */
function useGameWindows(): { windows: readonly GameWindow[]; error: string | null; refresh: () => void } {
  const [found, setFound] = useState<{ windows: readonly GameWindow[]; error: string | null }>({ windows: [], error: null });
  const refresh = useCallback(() => {
    // Each answer replaces windows and error together, so an error never stands beside a list from
    // an earlier answer.
    void getShellBridge()?.gameListWindows?.().then((answer) => setFound(answer.ok ? { windows: answer.windows, error: null } : { windows: [], error: answer.error }));
  }, []);
  // refresh has a stable identity through useCallback, so this runs once on mount and not after
  // each render.
  useEffect(refresh, [refresh]);
  return { ...found, refresh };
}
