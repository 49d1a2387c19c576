// Runs first in each page under test. What a button does there without changing the page is told to those who watch it.
for (const [holder, ...names] of [
  [globalThis.Clipboard?.prototype, "write", "writeText"], [Document.prototype, "execCommand"], [Navigator.prototype, "share", "vibrate"], [History.prototype, "back", "forward", "go"],
  [globalThis, "print", "scroll", "scrollBy", "scrollTo"], [Element.prototype, "scroll", "scrollBy", "scrollIntoView", "scrollTo"], [HTMLElement.prototype, "focus"],
  [HTMLMediaElement.prototype, "play"], [AudioScheduledSourceNode.prototype, "start"], [globalThis.SpeechSynthesis?.prototype, "speak"],
]) {
  for (const name of names) {
    const own = holder?.[name];
    if (own) {
      holder[name] = function (...given) {
        document.dispatchEvent(new Event("vyra-trial-act"));
        return own.apply(this, given);
      };
    }
  }
}
