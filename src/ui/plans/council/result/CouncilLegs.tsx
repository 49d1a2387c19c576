/*
 * Shows the reviewers of a run as a row of pills, and below it a sentence for each one that needs
 * explaining. A lookup by status gives a pill its color, icon and wording. A finished leg shows
 * its time instead of a word, and its note comes from a separate function that answers null when
 * there is nothing to say.
 */
import { Check, Circle, LoaderCircle, TriangleAlert, X, type LucideIcon } from "lucide-react";
import type { CouncilLeg } from "#plans/council/council-types.ts";
import { explainReplyError } from "../../../chat/message/explain-reply-error.ts";
import type { Tone } from "../../../kit/tone.ts";
import { lensNames } from "../council-words.ts";

/**
 * Where `word` is left out, the status itself is shown, as with "skipped". The Record type demands
 * an entry for each status, so the lookup below can't miss.
 */
const looks: Record<CouncilLeg["status"], { tone: Tone; icon: LucideIcon; word?: string }> = {
  waiting: { tone: "neutral", icon: Circle },
  waking_vram: { tone: "waiting", icon: LoaderCircle, word: "Waking VRAM..." },
  running: { tone: "waiting", icon: LoaderCircle, word: "Auditing..." },
  paused_for_login: { tone: "neutral", icon: TriangleAlert, word: "Login needed" },
  skipped: { tone: "neutral", icon: TriangleAlert },
  done: { tone: "done", icon: Check },
  error: { tone: "failed", icon: X },
  cancelled: { tone: "failed", icon: X },
};

/** Who reviews, and how far each is. */
export function CouncilLegs({ legs }: { legs: readonly CouncilLeg[] }) {
  return (
    <>
      <ul aria-label="Reviewers" className="flex flex-wrap gap-1.5">
        {legs.map(({ targetId, label, modelId, roleLens, status, durationMs = 0, error }) => {
          // The icon is renamed because JSX takes only capitalized names for components. The spin
          // further down depends on which icon this is, so both loading states turn without a flag
          // of their own.
          const { tone, icon: Icon, word = status } = looks[status];
          return (
            <li
              key={targetId}
              data-tone={tone}
              title={error ?? `${modelId} (${lensNames[roleLens]})`}
              className="inline-flex min-h-6 max-w-full items-center gap-1.5 rounded-full border border-tone/30 bg-tone/12 px-2 text-label"
            >
              <Icon aria-hidden className={`size-3 shrink-0 text-tone ${Icon === LoaderCircle ? "animate-spin" : ""}`} />
              <span className="truncate font-medium text-strong">{label}</span>
              <span className="shrink-0 text-tone tabular-nums">{status === "done" ? `${(durationMs / 1000).toFixed(1)}s` : word}</span>
            </li>
          );
        })}
      </ul>
      {legs.map((leg) => {
        // A null note renders nothing. For a finished leg the pill shows seconds with one decimal:
        // 12345 ms reads "12.3s", and a missing duration "0.0s".
        const note = noteOn(leg);
        return note && (
          <p key={leg.targetId} className="wrap-anywhere">
            <span className="font-medium text-strong">{leg.label}: </span>
            {note}
          </p>
        );
      })}
    </>
  );
}

/**
 * An error comes first, so a failed leg that also read only a part tells just of the failure. The
 * default text covers a leg that failed without giving a message.
 */
function noteOn({ status, error = "No answer came.", hasReadOnlyPart }: CouncilLeg): string | null {
  if (status === "error") return explainReplyError(error).sentence;
  return hasReadOnlyPart ? "Plan and files were too long to be read as a whole." : null;
}
