import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";

/** Above the composer of a chat that has messages, while no model can be reached. */
export function NoModelNote({ onAddKey }: { onAddKey: () => void }) {
  return (
    <div
      data-tone="waiting"
      className="flex items-center gap-2 rounded-control border border-tone/25 bg-tone/8 py-1 pr-1.5 pl-3"
    >
      <StatusDot />
      <p className="min-w-0 flex-1">{BrandConfig.assistantName} needs a model to think with.</p>
      <Button size="small" onClick={onAddKey}>
        Choose a model
      </Button>
    </div>
  );
}
