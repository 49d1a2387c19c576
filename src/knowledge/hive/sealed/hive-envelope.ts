import { decodeBase64 } from "#common/decode-base64.ts";
import { envelopeKeyText, envelopePrefix, vectorLength } from "./envelope-form.ts";

/** The vector and the tag alone. */
const emptyLength = 28;

/** What a sealed reply holds; null when it was sealed for another session or device, or changed on its way. */
export async function unsealHiveEnvelope(envelope: string, sessionToken: string, deviceInstallId: string): Promise<unknown> {
  try {
    const text = envelope.trim();
    if (!text.startsWith(envelopePrefix)) return null;
    const bytes = decodeBase64(text.slice(envelopePrefix.length));
    if (bytes.length <= emptyLength) return null;
    const secret = new TextEncoder().encode(envelopeKeyText(sessionToken, deviceInstallId));
    const key = await crypto.subtle.importKey("raw", await crypto.subtle.digest("SHA-256", secret), "AES-GCM", false, ["decrypt"]);
    const opened = await crypto.subtle.decrypt({ name: "AES-GCM", iv: bytes.slice(0, vectorLength) }, key, bytes.slice(vectorLength));
    return JSON.parse(new TextDecoder().decode(opened));
  } catch {
    return null;
  }
}
