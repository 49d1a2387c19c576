// Not built yet.

/** Of the sites that the owner wants compared, those that are still to be looked at. */
export interface ReconDigestState {
  required: boolean;
  remainingTargets: string[];
  captures: { slug: string; savedPath?: string; url: string; compactSummary: string }[];
}

export function getReconDigestState(_prompt: string, _sessionId: string): ReconDigestState {
  return { required: false, remainingTargets: [], captures: [] };
}
