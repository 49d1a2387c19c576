/*
 * The shared building blocks of the inspection reports: a titled section and a list of names that
 * starts out short.
 */
import { useId, useState, type ReactNode } from "react";
import { Button } from "../../../kit/controls/Button.tsx";

/** One side of an inspected app. */
export function ReportSection({ title, hint, children }: { title: string; hint?: string; children: ReactNode }) {
  // An id for each instance, so that several sections on a page each point to their own heading.
  const id = useId();
  return (
    <section aria-labelledby={id} className="flex flex-col gap-2">
      <header>
        <h3 id={id} className="font-semibold">{title}</h3>
        {hint && <p className="text-soft">{hint}</p>}
      </header>
      {children}
    </section>
  );
}

const shownAtFirst = 12;

/** Technical names, side by side. */
export function NameList({ names }: { names: readonly string[] }) {
  // Goes one way only: once opened, the list stays whole until it unmounts.
  const [isWhole, setIsWhole] = useState(false);
  // Of 30 names, 12 are shown and the button says "18 more". With 12 or fewer nothing is cut and
  // no button appears. The names serve as keys, so they must be unique.
  const shown = isWhole ? names : names.slice(0, shownAtFirst);
  return (
    <ul className="flex flex-wrap items-center gap-1">
      {shown.map((name) => (
        <li key={name} className="max-w-full truncate rounded-inner border border-line bg-raised px-1.5 py-0.5 font-mono text-code" title={name}>{name}</li>
      ))}
      {shown.length < names.length && (
        <li>
          <Button size="small" kind="quiet" onClick={() => setIsWhole(true)}>{`${names.length - shown.length} more`}</Button>
        </li>
      )}
    </ul>
  );
}
