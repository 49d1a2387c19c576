import { hostSocketMetaName } from "#common/operations/host-socket.ts";

/** The path of the host's socket; undefined where no host serves this page. */
export function findHostSocketPath(): string | undefined {
  return document.querySelector<HTMLMetaElement>(`meta[name="${hostSocketMetaName}"]`)?.content;
}
