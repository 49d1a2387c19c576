import { onlyFiles, type ProgramRow } from "./program-facts.ts";

/** Ways of awk to run, write or read more than it is given. */
export const reachingInAwk = /system|getline|extension|ENVIRON|ARG[CIV]|PROCINFO|SYMTAB|FUNCTAB|@|(?<!\|)\|(?!\|)|print[^]*>/;
/** Ways of jq to read the computer's settings, or other programs. */
const reachingInJq = /\b(?:env|ENV|import|include|modulemeta)\b/;

/** What reads, writes, moves or deletes files, and what belongs to the shell itself. */
export const filePrograms: readonly ProgramRow[] = [
  ["ls", onlyFiles, { plain: { letters: "1aAdFhlrRsSt", tellsNames: true }, asks: /^(?:-[\w]+ )*(?:~|\.\.)?[\w./-]*$/, rehearsed: true }],
  ["dir type", onlyFiles, { plain: { keepsLines: true } }],
  ["pwd", onlyFiles, { plain: { mostOperands: 0 } }],
  ["tree", onlyFiles, { plain: { letters: "adDfFhps", numbers: "L", texts: "IP", names: "dirsfirst|noreport|prune", tellsNames: true } }],
  ["du", onlyFiles, { plain: { letters: "achkms", numbers: "d", tellsNames: true } }],
  ["stat", onlyFiles, { plain: { texts: "c", tellsNames: true } }],
  // What stands in brackets would lose its place.
  ["find", { handlesFiles: true, startsBehind: /^-(?:exec|ok)(?:dir)?$/ }, {
    plain: {
      tests: "-(?:a|and|empty|ls|not|o|or|print|prune)", testsOf: "-(?:i?name|i?path|maxdepth|mindepth|mmin|mtime|newermt|printf|size|type)", allows: (text) => text !== "(", tellsNames: true,
    },
    rehearsed: true,
  }],

  ["cat", onlyFiles, { plain: { letters: "benstv", keepsLines: /^-\w*[etv]/ }, rehearsed: true }],
  ["head", onlyFiles, { plain: { letters: "qv", numbers: "cn", takesCount: true, keepsLines: /^-\w*c/ }, rehearsed: true }],
  ["tail", onlyFiles, { plain: { letters: "qv", numbers: "cn", takesCount: true, keepsLines: /^-\w*c/ }, rehearsed: true }],
  ["wc", onlyFiles, { plain: { letters: "clmw", keepsLines: true }, rehearsed: true }],
  ["rev", onlyFiles, { plain: {}, rehearsed: true }],
  ["tac", onlyFiles, { plain: { keepsLines: true }, rehearsed: true }],
  ["file", onlyFiles, { plain: { letters: "bi", keepsLines: true } }],
  ["cksum md5sum sha1sum sha256sum", onlyFiles, { plain: { keepsLines: true } }],
  ["cmp", onlyFiles, { plain: { letters: "ls", mostOperands: 2, keepsLines: /l/ } }],
  ["diff", onlyFiles, { plain: { letters: "abBiqsuwy", numbers: "U", names: "brief|unified|side-by-side", keepsLines: /^-(?:\w*y|-side)/ } }],
  ["grep", onlyFiles, {
    plain: {
      letters: "cEFGhHiIlLnoqrsvwx", numbers: "ABCm", takesCount: true, firstIsPattern: true, names: "color|count|ignore-case|line-number|recursive", values: "exclude|exclude-dir|include",
      // With "-h", nobody knows whose line it is.
      keepsLines: /^-(?:[a-zA-Z]*[ho]|-color=(?!auto|never))/,
    },
    rehearsed: true,
  }],
  ["sort", { handlesFiles: true }, { plain: { letters: "bcdfghimnrRsuV", texts: "kt", areJoined: true, keepsLines: true }, rehearsed: /^--(?:co|fil)/ }],
  ["uniq", onlyFiles, { plain: { letters: "cdiu", numbers: "fsw", mostOperands: 1, keepsLines: true }, rehearsed: true }],
  ["cut", onlyFiles, { plain: { letters: "s", texts: "bcdf", areJoined: true, names: "complement", values: "output-delimiter" }, rehearsed: true }],
  ["tr", onlyFiles, { plain: { letters: "cds", readsNoFiles: true }, rehearsed: true }],
  ["comm", onlyFiles, { plain: { letters: "123", keepsLines: true }, rehearsed: true }],
  ["column", onlyFiles, { plain: { letters: "t", texts: "s", areJoined: true }, rehearsed: true }],
  ["awk", { handlesFiles: true, startsBehind: /^(?:-f|--file)$/ }, {
    plain: { texts: "F", areJoined: true, firstIsPattern: true, allows: (text) => !reachingInAwk.test(text) }, rehearsed: /^-(?:-(?!re-interval|csv)|[a-zA-Z]*[dDEfilo])/,
  }],
  ["gawk mawk", { handlesFiles: true, startsBehind: /^(?:-f|--file)$/ }],
  ["sed", { handlesFiles: true, startsBehind: /^(?:-f|--file)$/ }, {
    plain: { letters: "nE", firstIsPattern: true, allows: (text) => /^(?:\d+|\$)(?:,(?:\d+|\$))?p$/.test(text), keepsLines: true }, rehearsed: /^-(?:-fi|[a-zA-Z]*f)/,
  }],
  ["jq", onlyFiles, { plain: { letters: "cCeMrsS", firstIsPattern: true, allows: (text) => !reachingInJq.test(text) }, rehearsed: /^(?:-[a-zA-Z]*[fL]|--from-file)/ }],
  ["basename dirname", onlyFiles, { plain: { readsNoFiles: true }, rehearsed: true }],
  ["fold join nl paste seq", onlyFiles, { rehearsed: true }],

  ["mkdir", onlyFiles, { plain: { letters: "pv", adds: true }, rehearsed: true }],
  ["touch", onlyFiles, { plain: { adds: true }, rehearsed: true }],
  ["tee", onlyFiles, { rehearsed: true }],
  ["rm rmdir truncate", { ...onlyFiles, removes: true }, { rehearsed: true }],
  ["shred unlink", { ...onlyFiles, removes: true }],
  ["del erase rd remove-item ri", { removes: true }],
  ["cp", { ...onlyFiles, brings: "copies" }, { plain: { letters: "anprRv", mostOperands: 2, adds: true }, rehearsed: true }],
  ["ln", { ...onlyFiles, brings: "copies" }],
  ["mv", { ...onlyFiles, brings: "copies", removes: true }, { plain: { letters: "nv", mostOperands: 2, adds: true }, rehearsed: true }],
  ["rsync", { handlesFiles: true, brings: "copies" }],
  ["copy install move robocopy scp xcopy", { brings: "copies" }],

  ["zip", { handlesFiles: true, packs: true }],
  ["tar", { handlesFiles: true, packs: true, brings: "packed files" }, { asks: /^-?t[vzjJ]*f [\w.~/-]+$/ }],
  ["bsdtar gtar", { handlesFiles: true, packs: true, brings: "packed files" }],
  ["unzip", { handlesFiles: true, brings: "packed files" }, { asks: /^-l [\w.~/-]+$/ }],
  ["7z 7za 7zr 7zz", { packs: true, brings: "packed files" }],
  ["bunzip2 cpio expand-archive gunzip unar unrar unxz unzstd", { brings: "packed files" }],

  ["echo", onlyFiles, { plain: { repeats: true, readsNoFiles: true }, rehearsed: true }],
  ["[ [[ ] ]] do done esac false fi for printf true }", onlyFiles, { rehearsed: true }],
  ["case chmod chown exit export local read readlink realpath return set shift test unset wait", onlyFiles],
  ["gzip open rg trap", { handlesFiles: true }],
  // What it starts is known by itself.
  ["xargs", {}, { rehearsed: true }],
];
