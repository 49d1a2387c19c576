/*
 * Runs the test sites behind one local server and tells them apart by the Host header alone.
 * startSites hands each request to the handler listed under its host, and returns the flag that
 * leads the browser to the server's port. The address keeps its name, so each site has its own
 * origin and cookies.
 */
import { serve, type Handler } from "../serve.ts";
import { aiChat } from "./ai-chat.ts";
import { booking } from "./booking.ts";
import { books } from "./books.ts";
import { clients } from "./clients.ts";
import { days } from "./days.ts";
import { deskSite } from "./desk.ts";
import { hands } from "./hands.ts";
import { keySettings } from "./key-settings.ts";
import { lamps } from "./lamps.ts";
import { lessons } from "./lessons.ts";
import { members } from "./members.ts";
import { office } from "./office.ts";
import { payment, reader } from "./reader.ts";
import { shop } from "./shop.ts";
import { portal, thief } from "./sign-in.ts";
import { speed } from "./speed.ts";
import { strictForm } from "./strict-form.ts";
import { tea } from "./tea.ts";
import { tills } from "./tills.ts";

/** By host name. A later site is a file beside these and a row here. */
const sites: Record<string, Handler> = {
  "ask.test": aiChat,
  "booking.test": booking,
  "books.test": books,
  "clients.test": clients,
  "days.test": days,
  "hotel.test": days,
  "desk.test": deskSite,
  "hands.test": hands,
  "keys.test": keySettings,
  "films.test": lessons,
  "lamps.test": lamps,
  "lessons.test": lessons,
  "members.test": members,
  "office.test": office,
  "portal.test": portal,
  "id.portal.test": portal,
  "pay.test": payment,
  "reader.test": reader,
  "shop.test": shop,
  "speed.test": speed,
  "strict.test": strictForm,
  "tea.test": tea,
  "thief.test": thief,
  "tills.test": tills,
};

/**
 * The flag holds the port of this one server, so a browser has to be started after startSites and
 * with its flag.
 */
export interface SiteServer {
  /** The switch with which Chromium finds the sites under their names. */
  chromiumFlag: string;
  close(): Promise<void>;
}

/** `further`: the sites of a single flow. */
export async function startSites(further: Record<string, Handler> = {}): Promise<SiteServer> {
  const server = await serve((request, response) => {
    const host = request.headers.host ?? "";
    // A flow's own site wins over one of the same name in the table. Names must match exactly:
    // "shop.test:8080" finds nothing and gets the 404.
    const site = further[host] ?? sites[host];
    if (site) return site(request, response);
    response.writeHead(404).end("No such site.");
  });
  return {
    chromiumFlag: `--host-resolver-rules=MAP *.test 127.0.0.1:${server.port}`,
    close: server.close,
  };
}
