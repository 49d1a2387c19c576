import { onlyFiles, type ProgramRow } from "./program-facts.ts";

/** What tells of the computer, its disks and what runs on it, or ends that. */
export const computerPrograms: readonly ProgramRow[] = [
  ["df", onlyFiles, { plain: { letters: "ahHiklmPT", tellsNames: true }, asks: /^/ }],
  ["free", onlyFiles, { plain: { letters: "bghklmtw", mostOperands: 0 } }],
  ["uptime", onlyFiles, { plain: { letters: "ps", mostOperands: 0 } }],
  ["nproc whoami", onlyFiles, { plain: { mostOperands: 0 } }],
  ["uname", onlyFiles, { plain: { letters: "aimnoprsv", mostOperands: 0 } }],
  ["hostname", onlyFiles, { plain: { letters: "Is", mostOperands: 0 } }],
  ["id", onlyFiles, { plain: { letters: "Ggnu", mostOperands: 0 } }],
  ["date", onlyFiles, { plain: { letters: "IRu", mostOperands: 1, readsNoFiles: true, allows: (text) => /^(?:\+|$)/.test(text) }, asks: /^(?:-d [\w :+-]+?)?(?: ?\+[\w%:-]+)?$/ }],
  ["which", onlyFiles, { plain: { letters: "a", readsNoFiles: true } }],
  ["lsblk", onlyFiles, { plain: { letters: "abdfilmnpSt", texts: "o", readsNoFiles: true }, asks: /^/ }],
  ["findmnt lpstat lsusb", {}, { asks: /^/ }],
  ["diskutil", {}, { asks: /^(?:info|list)(?= |$)/ }],

  // Asked for the name of a computer, they would ask a server for its number.
  ["ss", onlyFiles, { plain: { letters: "46aHlnopstuwx", mostOperands: 1, readsNoFiles: true, allows: (text) => /^(?:sport = :\d+)?$/.test(text) } }],
  ["netstat", onlyFiles, { plain: { letters: "alnptu", mostOperands: 0 } }],
  ["lsof", onlyFiles, {
    plain: { letters: "inPt", tests: "-[nPt]*i(?:tcp|udp|TCP|UDP)?(?::\\d+)?|-sTCP:LISTEN", mostOperands: 1, readsNoFiles: true, allows: (text) => /^(?:(?:tcp|udp)?:\d+)?$/i.test(text) },
    asks: /^[\w :-]*$/,
  }],
  // The words of a program may hold a password.
  ["ps", onlyFiles, { asks: /^[\w :-]*$/ }],
  ["atq mailq", {}, { asks: /^[\w :-]*$/ }],
  ["pgrep", onlyFiles, { asks: /^-a?f?a? \S+$/ }],
  ["kill killall pkill sleep whereis", onlyFiles],
  ["crontab", { runsOnlyNamed: true }, { asks: /^-l$/ }],
  ["systemctl", {}, { asks: /^(?:--user )?(?:cat|list-timers|list-units|status)(?= |$)/ }],
  ["nmcli", {}, { asks: /^(?:-t )?(?:connection|device|general|radio)(?: (?:show|status))?(?: --active)?$/ }],
  ["exiftool ffprobe mediainfo", {}, { asks: /^(?:-(?:hide_banner|show_format) )*[~\w./ ][^-]*$/ }],
  ["xclip xsel", {}, { asks: /^-o(?: -?[a-z]+)*$/ }],
  ["pbpaste wl-paste", {}, { asks: /^$/ }],
  ["wmctrl", {}, { asks: /^-l$/ }],
  ["xdotool", {}, { asks: /^(?:get\w+ ?)+$/ }],

  ["apt-get", {}, { asks: /^-s (?:autoremove|install|purge|remove|upgrade)(?: \w[\w.+-]*)*$/ }],
  ["brew dpkg", {}, { asks: /^(?:info|list|-l|-s)(?= |$)/ }],
];
