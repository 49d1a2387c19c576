// Not built yet.

/** Above the composer: offers the vault for a secret that is being typed, and takes it there. */
export function SecureBlock() {
  return null;
}
