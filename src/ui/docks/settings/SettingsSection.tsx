/*
 * Gives a settings topic its common frame: a titled section with an optional hint and an optional
 * extra beside the title, above whatever content is passed in.
 */
import { useId, type ReactNode } from "react";

interface SettingsSectionProps {
  title: string;
  hint?: string;
  /** At the right of the title. */
  aside?: ReactNode;
  children: ReactNode;
}

/** One topic of a settings tab. */
export function SettingsSection({ title, hint, aside, children }: SettingsSectionProps) {
  // Unique for each instance, so several sections on one tab can point to their own heading as
  // their name; a fixed id would clash.
  const id = useId();
  return (
    <section aria-labelledby={id} className="flex flex-col gap-3 border-b border-line py-5 first:pt-1 last:border-none">
      <header className="flex flex-col gap-1">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          <h2 id={id} className="text-title font-semibold">
            {title}
          </h2>
          {aside}
        </div>
        {hint && <p className="text-soft">{hint}</p>}
      </header>
      {children}
    </section>
  );
}
