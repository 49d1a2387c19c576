import { chromium, type Page } from "@playwright/test";
import { hostname } from "node:os";
import { doorPort } from "../../src/common/fleet/door-protocol.ts";
import { chromiumForTests } from "../world/chromium-for-tests.ts";

export interface Phone {
  page: Page;
  /** An address of the studio as the phone sees it: by a name, for browsers trust a plain 127.x more than any other address in the network. */
  at(path: string): string;
  close(): Promise<void>;
}

/** A phone in the same network as the studio whose door stands at the address. */
export async function startPhone(doorAddress: string): Promise<Phone> {
  const name = `${hostname().toLowerCase()}.local`;
  const browser = await chromium.launch({ executablePath: chromiumForTests(), args: [`--host-resolver-rules=MAP ${name} ${doorAddress}`] });
  const page = await browser.newPage({
    viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true,
    userAgent: "Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Mobile Safari/537.36",
  });
  return { page, at: (path) => `http://${name}:${doorPort}${path}`, close: () => browser.close() };
}
