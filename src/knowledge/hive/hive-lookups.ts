// Not built yet.

/** Asks the Deva for a workflow, and keeps what it answers. */
export async function lookupHiveDomainPlaybook(_domain: string, _intent: string): Promise<object | null> {
  return null;
}
