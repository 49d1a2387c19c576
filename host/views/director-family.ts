import type { OperationFamily } from "../operations/operation-family.ts";
import type { DockedViews } from "./docked-views.ts";

/** A window that goes in the middle of a test leaves nothing blocked. */
export function directorFamily(views: DockedViews): OperationFamily {
  return (window) => {
    if (!views.isAvailable) return {};
    window.onClosed(() => void views.blockedHosts.release(window.id));
    return {
      browserSetDirectorNetworkGuard: ({ localTestQaActive, blockedProductionHosts: hosts, allowedLocalOrigin: allowedOrigin }) =>
        localTestQaActive ? views.blockedHosts.block(window.id, { hosts, allowedOrigin }) : views.blockedHosts.release(window.id),
    };
  };
}
