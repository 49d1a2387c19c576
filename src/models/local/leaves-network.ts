import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isPrivateHost } from "#common/net/private-address.ts";

/** Ollama lists these beside its own models, and passes on what they are asked. */
export function isPassedOn(model: string): boolean {
  return /[:-]cloud$/i.test(model.trim());
}

/** Whether a question to a model server goes further than the owner's own network. */
export function leavesNetwork(address: string, model: string): boolean {
  const url = parseWebAddress(address);
  const host = url ? hostOf(url) : "";
  // Names of one word, and those with these endings, mean something in the local network only.
  const isNear = /^[\w-]+$/.test(host) || /\.(?:lan|home|internal|localdomain|home\.arpa)$/.test(host) || isPrivateHost(host);
  return isPassedOn(model) || !isNear;
}
