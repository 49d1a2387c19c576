import { keyValueStore } from "#platform/storage/key-value-store.ts";

const key = "daravor_fleet_session_jwt_v2";

/** What the gateway gave this installation for its sign-in; "" for none. */
export function storedSessionToken(): string {
  const token = keyValueStore.read(key) ?? "";
  return token.includes(".") ? token : "";
}

export function keepSessionToken(token: string): void {
  keyValueStore.write(key, token);
}

/** With the account, and when the gateway doesn't take it any more. */
export function forgetSessionToken(): void {
  keyValueStore.remove(key);
}
