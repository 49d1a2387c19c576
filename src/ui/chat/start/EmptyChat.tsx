import { Sparkle } from "lucide-react";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../kit/controls/Button.tsx";

interface EmptyChatProps {
  /** No model can be reached yet. */
  needsKey: boolean;
  onAddKey: () => void;
}

/** Above the composer of a chat without messages. */
export function EmptyChat({ needsKey, onAddKey }: EmptyChatProps) {
  return (
    <div className="flex flex-col items-center gap-4 px-6 text-center">
      <Sparkle aria-hidden strokeWidth={1} className="size-7 fill-accent text-accent" />
      <p className="max-w-[30ch] text-heading font-semibold tracking-tight text-balance">
        {needsKey ? `Give ${BrandConfig.assistantName} a model to think with` : "What shall we get done?"}
      </p>
      {needsKey && (
        <Button kind="primary" onClick={onAddKey}>
          Add a key
        </Button>
      )}
    </div>
  );
}
