// Not built yet.

/** Sets up the models that run on this computer. */
export function LocalBrainSection() {
  return null;
}
