import { expect, it } from "vitest";
import { readNeighbors } from "./neighbors.ts";
import { readPing } from "./probe-mtu.ts";

it.each([
  ["Linux", "IP address       HW type     Flags       HW address            Mask     Device\n192.168.1.1      0x1         0x2         A4:91:b1:00:0c:05     *        eth0\n192.168.1.9      0x1         0x0         00:00:00:00:00:00     *        eth0"],
  ["macOS", "? (192.168.1.1) at a4:91:b1:0:c:5 on en0 ifscope [ethernet]\n? (192.168.1.9) at (incomplete) on en0 ifscope [ethernet]"],
  ["Windows", "Interface: 192.168.1.5 --- 0x4\n  Internet Address      Physical Address      Type\n  192.168.1.1           a4-91-b1-00-0c-05     dynamic\n  192.168.1.255         ff-ff-ff-ff-ff-ff     static"],
])("reads the neighbours that %s knows", (_, table) => {
  expect(readNeighbors(table)).toEqual([{ ip: "192.168.1.1", mac: "a4:91:b1:00:0c:05" }]);
});

it.each([
  ["1280 bytes from 1.1.1.1: icmp_seq=1 ttl=57 time=12.4 ms", { ok: true, rttMs: 12 }],
  ["Antwort von 1.1.1.1: Bytes=1252 Zeit=9ms TTL=57", { ok: true, rttMs: 9 }],
  ["Reply from 192.168.1.1: Destination host unreachable.", { ok: false, rttMs: 0 }],
  ["ping: local error: message too long, mtu=1400", { ok: false, rttMs: 0 }],
])("%s", (output, answer) => expect(readPing(output)).toEqual(answer));
