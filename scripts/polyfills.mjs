// What the code uses, and some browsers lack that assets/pages/oldBrowser.js lets in, as Chrome 109 and Safari 16.4 do.
// Scripts for them import this before anything else.

/** @type {(target: object, methods: Record<string, (this: any, ...args: any[]) => unknown>) => void} */
const addMissing = (target, methods) => {
  for (const [name, value] of Object.entries(methods))
    if (!(name in target)) Object.defineProperty(target, name, { value, configurable: true, writable: true });
};

addMissing(Array.prototype, {
  toReversed() {
    return [...this].reverse();
  },
  toSorted(compare) {
    return [...this].sort(compare);
  },
  toSpliced(...change) {
    const copy = [...this];
    copy.splice(.../** @type {[number]} */ (change));
    return copy;
  },
  with(index, value) {
    return this.toSpliced(index, 1, value);
  },
});

// A worker has no elements.
if ("Element" in globalThis)
  addMissing(Element.prototype, {
    checkVisibility() {
      return this.getClientRects().length > 0;
    },
  });

addMissing(URL, {
  canParse(address, base) {
    return URL.parse(address, base) !== null;
  },
  parse(address, base) {
    try {
      return new URL(address, base);
    } catch {
      return null;
    }
  },
});

addMissing(Response, {
  json(data) {
    return new Response(JSON.stringify(data), { headers: { "content-type": "application/json" } });
  },
});
