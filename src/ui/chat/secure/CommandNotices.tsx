// Not built yet.

/** Above the composer: what interface commands did, or wait for. */
export function CommandNotices() {
  return null;
}
