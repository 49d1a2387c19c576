import { ScrollText } from "lucide-react";
import { useState } from "react";
import type { ActivityLogEntry } from "#agent/browser/core/contract.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { clock } from "../../kit/dates.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Panel } from "../../kit/layout/Panel.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import type { Tone } from "../../kit/tone.ts";
import { activityPlace, activityText } from "./activity-text.ts";

const pageSize = 50;
const calendar = new Intl.DateTimeFormat(undefined, { dateStyle: "full" });
const tones: Record<ActivityLogEntry["status"], Tone> = {
  completed: "neutral",
  blocked: "waiting",
  denied: "waiting",
  failed: "failed",
};

/** What the agent did in the browser, newest first. */
export function ActivityPanel() {
  const entries = useBrowserAgent((state) => state.activityLog);
  const programs = useBrowserAgent(({ bridgePrograms }) => bridgePrograms);
  const programName = programs.length === 1 ? programs[0]?.label : undefined;
  const [count, setCount] = useState(pageSize);
  const shown = entries.slice(0, count);
  const days = [...new Set(shown.map(dayOf))];
  return (
    <Panel title="Activity">
      {entries.length === 0 && <EmptyState icon={ScrollText}>{`What ${BrandConfig.assistantName} does in the browser will stand here.`}</EmptyState>}
      {days.map((day) => (
        <section key={day}>
          <h3 className="caps pt-1 pb-1">{day}</h3>
          <ul>
            {shown.filter((entry) => dayOf(entry) === day).map((entry) => (
              <Activity key={entry.id} entry={entry} programName={programName} />
            ))}
          </ul>
        </section>
      ))}
      {entries.length > count && <Button onClick={() => setCount(count + pageSize)}>Show earlier</Button>}
    </Panel>
  );
}

function dayOf({ timestamp }: ActivityLogEntry): string {
  return calendar.format(timestamp);
}

function Activity({ entry, programName }: { entry: ActivityLogEntry; programName: string | undefined }) {
  const { timestamp, summary, status, details } = entry;
  const place = useServiceState(botManager, ({ bots }) => activityPlace(entry, bots));
  const hasFailed = status !== "completed";
  return (
    <li data-tone={tones[status]} className="flex gap-3 py-1">
      <time dateTime={new Date(timestamp).toISOString()} className="w-16 shrink-0 whitespace-nowrap text-soft tabular-nums">
        {clock.format(timestamp)}
      </time>
      <div className="min-w-0 flex-1 wrap-anywhere">
        <p>
          {activityText(summary, programName)}
          {hasFailed && (
            <span className="ml-2 inline-flex items-center gap-1 text-tone">
              <StatusDot />
              {status}
            </span>
          )}
        </p>
        {details && <p className="line-clamp-2 text-soft">{activityText(details, programName)}</p>}
        {place && <p className="truncate text-label text-soft">{place}</p>}
      </div>
    </li>
  );
}
