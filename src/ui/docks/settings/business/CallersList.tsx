/*
 * Lists what callers of one company have said or texted, and folds away the people who want no
 * more texts. The events come from the shared heardEvents, narrowed to the company, and are shown
 * a page at a time. The opt-outs are read from their own ledger and appear when there are some.
 */
import { MessageSquareText, Phone } from "lucide-react";
import { useState } from "react";
import { listSmsOptOuts } from "#connectors/telephony/optout-ledger.ts";
import { heardEvents } from "#connectors/telephony/receptionists.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { shortMoment } from "../../../kit/dates.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Fold } from "../../../kit/layout/Fold.tsx";
import { Pill } from "../../../kit/signs/Pill.tsx";

/**
 * Both the first page and the step by which "Show earlier" adds more.
 */
const pageSize = 20;

/** What callers have said to the receptionist, and who wants no more texts. */
export function CallersList({ companyId }: { companyId: string }) {
  // The order of the store is kept. The slice below takes from the front, so "Show earlier" is
  // true as long as the newest events come first.
  const heard = useServiceState(heardEvents, (events) => events.filter((event) => event.companyId === companyId));
  // With 45 events the list shows 20, then 40, then the full 45: count is 60 by then, and the
  // button goes because 45 is not above it.
  const [count, setCount] = useState(pageSize);
  const optOuts = listSmsOptOuts(companyId);
  return (
    <>
      <h3 className="font-medium">What callers have said</h3>
      {heard.length === 0 ? (
        <p className="text-soft">Nobody has called so far.</p>
      ) : (
        <ul aria-label="What callers have said" className="flex flex-col gap-2">
          {heard.slice(0, count).map(({ id, kind, from, text, at, isUrgent }) => {
            // The capital is needed: JSX takes a lower-case name for an HTML tag. Anything that
            // isn't a text gets the telephone.
            const Sign = kind === "text" ? MessageSquareText : Phone;
            return (
              <li key={id} className="flex items-start gap-2">
                <Sign aria-hidden className="mt-0.5 size-4 shrink-0 text-soft" />
                <span className="min-w-0 flex-1">
                  <span className="flex flex-wrap items-center gap-2 text-soft">
                    {`${from || "Unknown number"}, ${shortMoment(at)}`}
                    {isUrgent && <Pill tone="waiting">Urgent</Pill>}
                  </span>
                  <span className="block wrap-anywhere">{text}</span>
                </span>
              </li>
            );
          })}
        </ul>
      )}
      {heard.length > count && <Button size="small" onClick={() => setCount(count + pageSize)} className="w-fit">Show earlier</Button>}
      {optOuts.length > 0 && (
        <Fold label={optOuts.length === 1 ? "1 person wants no more texts" : `${optOuts.length} people want no more texts`}>
          <ul aria-label="No more texts to" className="flex flex-col gap-1">
            {optOuts.map(({ phone, optedOutAtUtc }) => <li key={phone}>{optedOutAtUtc ? `${phone}, since ${shortMoment(Date.parse(optedOutAtUtc))}` : phone}</li>)}
          </ul>
        </Fold>
      )}
    </>
  );
}
