import { useEffect, useRef, useState, type RefObject } from "react";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { addressOfRoute, movedTo } from "./live-address.ts";
import type { LiveWebviewHandle } from "./LiveWebview.tsx";
import type { ProjectServer } from "./use-project-server.ts";

interface LiveAddress {
  /** What the page is to show, "" while there is nothing to be shown. */
  url: string;
  /** The owner has opened it from a server that he has started himself. */
  isElsewhere: boolean;
  /** Where the page has gone by itself. */
  noteAddress: (url: string) => void;
  /** False for an address that this computer doesn't serve. */
  open: (url: string) => boolean;
}

/** Follows the section that the owner turns to, and the server wherever it starts again. */
export function useLiveAddress(server: ProjectServer, route: string, view: RefObject<LiveWebviewHandle | null>): LiveAddress {
  const [url, setUrl] = useState("");
  const [isElsewhere, setElsewhere] = useState(false);
  const last = useRef({ route: "", server: "", address: "" });

  useEffect(() => {
    const before = last.current;
    if (!server.url) return;
    last.current = { ...before, route, server: server.url };
    if (!before.address || before.route !== route) setUrl(addressOfRoute(server.url, route));
    // The host has moved a page that was open when the server started again.
    else if (before.server !== server.url && !isAt(server.url, before.address)) setUrl(movedTo(server.url, before.address));
  }, [server.url, route]);

  return {
    url,
    isElsewhere,
    noteAddress: (address) => void (last.current.address = address),
    open(address) {
      if (!isLocalServerUrl(address)) return false;
      setElsewhere(!isAt(server.url, address));
      // A page that can't be reached says so itself.
      if (view.current) view.current.loadURL(address).catch(() => {});
      else setUrl(address);
      return true;
    },
  };
}

function isAt(server: string, address: string): boolean {
  return URL.parse(address)?.origin === URL.parse(server)?.origin;
}
