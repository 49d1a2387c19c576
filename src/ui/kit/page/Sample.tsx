import type { ReactNode } from "react";
import { CopyButton } from "../controls/CopyButton.tsx";

interface SampleProps {
  name: string;
  /** Its file under ui/kit, for what can be imported. */
  file?: string;
  /** When to take it. */
  use: string;
  children: ReactNode;
}

/** One component: what it is called and for at the left, the thing itself at the right. */
export function Sample({ name, file, use, children }: SampleProps) {
  return (
    <div className="group grid gap-x-8 gap-y-3 border-t border-line py-5 desktop:grid-cols-[240px_minmax(0,1fr)]">
      <div>
        <div className="flex h-7 items-center gap-1">
          <h3 className="font-semibold">{name}</h3>
          {file && (
            <span className="transition-opacity pointer-fine:not-group-hover:not-focus-within:opacity-0">
              <CopyButton
                size="small"
                label={`Copy the import of ${name}`}
                getText={() => `import { ${name} } from "#ui/kit/${file}";`}
              />
            </span>
          )}
        </div>
        <p className="text-pretty text-soft">{use}</p>
      </div>
      <div className="flex min-w-0 flex-col gap-3">{children}</div>
    </div>
  );
}

export function Row({ children }: { children: ReactNode }) {
  return <div className="flex flex-wrap items-center gap-2">{children}</div>;
}
