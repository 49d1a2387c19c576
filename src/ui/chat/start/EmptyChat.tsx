/*
 * Greets the owner in an empty chat, with a question when a model can be reached and with a wish
 * for one when not. In the second case it also shows FirstModel, which offers the ways to get a
 * model and hands a wish to add a key back through onAddKey.
 */
import { Sparkle } from "lucide-react";
import { BrandConfig } from "#settings/brand-config.ts";
import { localBrain } from "../../docks/settings/local-brain/local-brain-state.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { laterScreen } from "../../kit/later-screen.tsx";

/**
 * The import sits inside a function, so nothing is fetched until laterScreen calls it.
 */
const FirstModel = laterScreen(() => import("./FirstModel.tsx").then((module) => module.FirstModel));

const { assistantName } = BrandConfig;

interface EmptyChatProps {
  /** No model can be reached yet. */
  needsKey: boolean;
  onAddKey: () => void;
}

/** Above the composer of a chat without messages. */
export function EmptyChat({ needsKey, onAddKey }: EmptyChatProps) {
  // A setup in progress only changes the wording, and only where needsKey is set.
  const isModelComing = useServiceState(localBrain, ({ setup }) => setup !== null);
  const wish = isModelComing ? `${assistantName}'s model is on its way` : `Give ${assistantName} a model to think with`;
  return (
    <div className="flex flex-col items-center gap-4 px-6 text-center">
      <Sparkle aria-hidden strokeWidth={1} className="size-7 fill-accent text-accent" />
      <p className="max-w-[30ch] text-heading font-semibold tracking-tight text-balance">
        {needsKey ? wish : "What shall we get done?"}
      </p>
      {needsKey && <FirstModel onAddKey={onAddKey} />}
    </div>
  );
}
