// Not built yet.
import type { SitePlaybook } from "../playbooks/playbook-types.ts";

/** What showed that a workflow works. */
export interface ExecutionProof {
  /** ISO */
  verifiedAt: string;
  httpStatus?: number;
  domProgressed: boolean;
  /** "url_progressed", "toast_confirmed", "table_extracted" or "download_started". */
  confirmationSignal: string;
  /** These two tell what must stay on this computer. They are never sent. */
  observedUrlAfter?: string;
  observedSelectorMatched?: string;
}

/** False when it was refused, or waits to be sent. */
export async function publishVerifiedPlaybook(_playbook: SitePlaybook, _proof?: ExecutionProof): Promise<boolean> {
  return false;
}
