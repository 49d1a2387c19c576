import { isEnvFile } from "./env-files.ts";

const keyFile = /\.(?:pem|key|pfx|p12|kdbx|jks)$|^id_(?:rsa|ed25519|ecdsa)/;
const folderOfSecrets = /^(?:vyra-vault|vault-secrets|credentials\.json$|service[-_]?account.*\.json$)/;

/** A file that no reviewer outside may see. */
export function isSensitiveConsultFile(path: string): boolean {
  const segments = path.trim().replaceAll("\\", "/").toLowerCase().split("/").filter(Boolean);
  const name = segments.at(-1);
  return !name || isEnvFile(name) || keyFile.test(name) || segments.some((segment) => folderOfSecrets.test(segment));
}
