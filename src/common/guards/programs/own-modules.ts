/*
 * Sorts out module names that don't lead where they seem to, or that lead to packages. One
 * function lists a folder's files that bear the name of one of Python's own modules; the other
 * tells whether a text loads something that is neither a file by its path nor a module of Node.
 * Both compare with sets that are built once, on loading.
 */
import type { FileNames } from "./files-run.ts";

/**
 * Each piece but the last ends with a space; without it, "code" and "codecs" would join into one
 * word and both be missed.
 */
const ofPython = new Set((
  "abc aifc antigravity argparse array ast asynchat asyncio asyncore atexit audioop base64 bdb binascii bisect builtins bz2 cProfile calendar cgi cgitb chunk cmath cmd code "
  + "codecs codeop collections colorsys compileall concurrent configparser contextlib contextvars copy copyreg crypt csv ctypes curses dataclasses datetime dbm decimal difflib "
  + "dis distutils doctest email encodings ensurepip enum errno faulthandler fcntl filecmp fileinput fnmatch fractions ftplib functools gc genericpath getopt getpass gettext "
  + "glob graphlib grp gzip hashlib heapq hmac html http idlelib imaplib imghdr imp importlib inspect io ipaddress itertools json keyword lib2to3 linecache locale logging lzma "
  + "mailbox mailcap marshal math mimetypes mmap modulefinder msilib msvcrt multiprocessing netrc nis nntplib nt ntpath nturl2path numbers opcode operator optparse os "
  + "ossaudiodev pathlib pdb pickle pickletools pipes pkgutil platform plistlib poplib posix posixpath pprint profile pstats pty pwd py_compile pyclbr pydoc pydoc_data pyexpat "
  + "queue quopri random re readline reprlib resource rlcompleter runpy sched secrets select selectors shelve shlex shutil signal site smtpd smtplib sndhdr socket socketserver "
  + "spwd sqlite3 sre_compile sre_constants sre_parse ssl stat statistics string stringprep struct subprocess sunau symtable sys sysconfig syslog tabnanny tarfile telnetlib "
  + "tempfile termios textwrap this threading time timeit tkinter token tokenize tomllib trace traceback tracemalloc tty turtle turtledemo types typing unicodedata unittest "
  + "urllib uu uuid venv warnings wave weakref webbrowser winreg winsound wsgiref xdrlib xml xmlrpc zipapp zipfile zipimport zlib zoneinfo"
).split(" "));
/**
 * Names stand here without "node:" and without what follows a slash, so "fs/promises" is looked up
 * as "fs".
 */
const ofNode = new Set((
  "assert async_hooks buffer child_process cluster console constants crypto dgram diagnostics_channel dns domain events fs http http2 https inspector module net os path "
  + "perf_hooks process punycode querystring readline repl stream string_decoder sys timers tls trace_events tty url util v8 vm wasi worker_threads zlib"
).split(" "));
/**
 * Needs a quote before the name, so Python's "import os" isn't found here.
 */
const loadedByName = /(?:\bfrom|\bimport|\brequire\s*\(|\bimport\s*\()\s*["'`]([^"'`]+)/g;

/** Python looks for its own modules in the folder first: an "argparse.py" there runs with "python3 -m json.tool". */
export function modulesInFront(folder: string, { names }: Pick<FileNames, "names">): string[] {
  // An empty folder keeps an empty start; "/" would match none of the relative names.
  const start = folder && `${folder}/`;
  // For the folder "tools", "tools/json.py" and "tools/json/__init__.py" both give "json" and are
  // returned with their whole path. "tools/a/json.py" isn't, as the pattern takes no further
  // slash. A name that doesn't match becomes "", which isn't in the set.
  return names.filter((name) => name.startsWith(start) && ofPython.has(/^([\w]+)(?:\.py|\/__init__\.py)$/.exec(name.slice(start.length))?.[1] ?? ""));
}

/** "require('tea-kit')", "import('.')": a package, or the folder itself, which lie here. What names a file is read as such. */
export function loadsPackage(text: string): boolean {
  return Array.from(text.matchAll(loadedByName), ([, name = ""]) => name).some((name) => /^\.{1,2}\/?$/.test(name) || (!/^(?:[./]|node:)/.test(name) && !ofNode.has(name.split("/")[0] ?? "")));
}
