let hangUp = new AbortController();

/** For what another device does for this one: hanging up ends it there. */
export function remoteWorkSignal(): AbortSignal {
  return hangUp.signal;
}

/** The owner has pressed Stop here. */
export function stopRemoteWork(): void {
  hangUp.abort();
  hangUp = new AbortController();
}
