/*
 * Talks over HTTP to the bridge that another studio offers at `studioBridgePath`. Each public
 * method first reduces the address to its origin, which is the key for the token in the vault, for
 * the tokens in memory and for what a window already knows. `ask` then sends the request and turns
 * each failure into a message that can be shown.
 */
import type { z } from "zod";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isPrivateHost } from "#common/net/private-address.ts";
import type { BridgeMessage, BridgeOperations, NewBridgeMessage } from "#common/operations/bridge-operations.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import { newsSchema, postedSchema, refusedOrder, studioBridgePath } from "./studio-door.ts";

type News = Awaited<ReturnType<BridgeOperations["bridgePollRemote"]>>;
type Secrets = Pick<VaultOperations, "vaultLoadSettingsSecrets" | "vaultSaveSettingsSecrets">;

const remoteBridgePatienceMs = 15_000;
const refusals: Partial<Record<number, string>> = {
  401: "The other studio doesn't know this token. Make a new one there, in the tab “Coding”, for another studio.",
  403: "The other studio answers only under its own name. Let the tunnel send 127.0.0.1 as the host.",
  404: "There is no studio at this address.",
  [refusedOrder]: "The other studio takes this only from its owner, at that computer.",
};

/** What a window has been told of another studio. */
export interface KnownNews {
  address: string;
  change: number;
  syncedAt: number;
}

/** The bridge of another studio. Its token stands in the vault, under the address. */
export class RemoteBridge {
  readonly #secrets: Secrets;
  readonly #tokens = new Map<string, string>();

  constructor(secrets: Secrets) {
    this.#secrets = secrets;
  }

  /** Throws when the other studio doesn't let this one in. */
  async join(address: string, token: string): Promise<void> {
    const origin = originOf(address);
    // Asked before anything is saved: a token that is refused never reaches the vault or the map.
    await ask(origin + studioBridgePath, token.trim(), newsSchema);
    await this.#secrets.vaultSaveSettingsSecrets({ [secretName(origin)]: token.trim() });
    this.#tokens.set(origin, token.trim());
  }

  /** Null when nothing is new since the last time, which `known` remembers. */
  async poll(address: string, known: KnownNews): Promise<News> {
    const origin = originOf(address);
    // Counters of one studio mean nothing to another, so a changed address starts again from 0 and
    // gets everything.
    if (known.address !== origin) Object.assign(known, { address: origin, change: 0, syncedAt: 0 });
    const { change, messages, activeProject } = await ask(`${origin}${studioBridgePath}?since=${known.change}`, await this.#tokenFor(origin), newsSchema);
    // An answer without an active project counts as unchanged, and the old `syncedAt` stays.
    const isSameProject = !activeProject || activeProject.syncedAt === known.syncedAt;
    // Reached only after a valid answer, so a failed poll asks for the same span again. With
    // `change` 7 known and 9 answered, this poll asked since 7 and the next asks since 9.
    Object.assign(known, { change, syncedAt: activeProject?.syncedAt ?? known.syncedAt });
    if (messages.length === 0 && isSameProject) return null;
    return { messages, ...(!isSameProject && { activeProject }) };
  }

  /**
   * The door at the other end takes a message with an id it knows only to mark it verified, and
   * drops a `projectPath` that it can't match to a project of its own.
   */
  async post(address: string, message: NewBridgeMessage): Promise<BridgeMessage> {
    const origin = originOf(address);
    const posted = await ask(origin + studioBridgePath, await this.#tokenFor(origin), postedSchema, message);
    return posted.message;
  }

  async #tokenFor(origin: string): Promise<string> {
    // The vault is read once per origin; after that the map answers, until `join` replaces the
    // entry.
    const token = this.#tokens.get(origin) ?? (await this.#secrets.vaultLoadSettingsSecrets())[secretName(origin)] ?? "";
    this.#tokens.set(origin, token);
    return token;
  }
}

function secretName(origin: string): string {
  return `remoteBridges.${origin}.token`;
}

/** Throws for an address on whose way others could read the token. */
function originOf(address: string): string {
  const parsed = parseWebAddress(address);
  if (!parsed) throw new Error("This is no web address.");
  // Plain http passes only for private hosts, since the token travels in a header.
  if (parsed.protocol !== "https:" && !isPrivateHost(hostOf(parsed))) {
    throw new Error("Over the internet, the other studio is reached with https only.");
  }
  // Path and query fall away, so different pages of one studio share one token.
  return parsed.origin;
}

async function ask<Schema extends z.ZodType>(address: string, token: string, schema: Schema, body?: object): Promise<z.output<Schema>> {
  const response = await fetch(address, {
    method: body ? "POST" : "GET",
    headers: { authorization: `Bearer ${token}`, "content-type": "application/json" },
    // Another address must not get the token.
    redirect: "error",
    signal: AbortSignal.timeout(remoteBridgePatienceMs),
    ...(body && { body: JSON.stringify(body) }),
  }).catch(() => {
    throw new Error("The other studio doesn't answer.");
  });
  if (!response.ok) throw new Error(refusals[response.status] ?? `The other studio refused this (${response.status}).`);
  // A body that isn't JSON becomes null, fails the schema and gets the same message as a 404.
  const answer = schema.safeParse(await response.json().catch(() => null));
  if (!answer.success) throw new Error("There is no studio at this address.");
  return answer.data;
}
