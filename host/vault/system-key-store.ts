/** The operating system's store for keys. Both reject where there is none, or it stays locked. */
export interface SystemKeyStore {
  read(name: string): Promise<string | null>;
  write(name: string, secret: string): Promise<void>;
}

const service = "Quendrel Studio";
/** Long enough for an owner who unlocks the store; without a screen its question is never answered. */
const keyStorePatienceMs = 60_000;

export const systemKeyStore: SystemKeyStore = {
  read: async (name) => withPatience((await entryOf(name)).getPassword()),
  write: async (name, secret) => withPatience((await entryOf(name)).setPassword(secret)),
};

async function entryOf(name: string) {
  const { AsyncEntry } = await import("@napi-rs/keyring");
  // Left to itself, Linux without a key store takes one that forgets everything when the machine restarts.
  return new AsyncEntry(service, name, { linux: { store: "secret-service" } });
}

function withPatience<Answer>(answer: Promise<Answer>): Promise<Answer> {
  const tooLate = new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Error("The system's key store does not answer.")), keyStorePatienceMs).unref();
  });
  return Promise.race([answer, tooLate]);
}
