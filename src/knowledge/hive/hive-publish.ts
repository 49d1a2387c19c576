// Not built yet.
import type { SitePlaybook } from "../playbooks/playbook-types.ts";
import type { ExecutionProof } from "./hive-types.ts";

/** False when it was refused, or waits to be sent. */
export async function publishVerifiedPlaybook(_playbook: SitePlaybook, _proof?: ExecutionProof): Promise<boolean> {
  return false;
}
