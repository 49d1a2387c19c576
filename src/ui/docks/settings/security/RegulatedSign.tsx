import { Landmark } from "lucide-react";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { useBrowserAgent } from "../../../kit/hooks/use-browser-agent.ts";
import { openSettings } from "../settings-view.ts";

/** Stands beside the company as long as its work must not reach public AI chats. */
export function RegulatedSign() {
  const reasons = useBrowserAgent((state) => state.regulatedModeReasons);
  return reasons.length > 0 && (
    <IconButton
      icon={Landmark}
      label={`Public AI chats don't get this work: ${reasons.join("; ")}`}
      onClick={() => openSettings("security")}
    />
  );
}
