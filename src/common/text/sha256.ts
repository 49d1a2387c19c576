/** "" where the browser doesn't hold the studio's address for secure. */
export async function sha256(text: string): Promise<string> {
  const subtle = crypto.subtle as typeof crypto.subtle | undefined;
  const digest = await subtle?.digest("SHA-256", new TextEncoder().encode(text));
  return digest ? Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, "0")).join("") : "";
}
