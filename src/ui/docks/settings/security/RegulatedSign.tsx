import { Landmark } from "lucide-react";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { useBrowserAgent } from "../../../kit/hooks/use-browser-agent.ts";
import { openSettings } from "../settings-view.ts";

/** Stands beside the company as long as its work must not reach public AI chats. */
export function RegulatedSign() {
  const isActive = useBrowserAgent((state) => state.isRegulatedTaxPayrollMode);
  return isActive && (
    <IconButton
      icon={Landmark}
      label="Financial, payroll or tax data: public AI chats don't get this work"
      onClick={() => openSettings("security")}
    />
  );
}
