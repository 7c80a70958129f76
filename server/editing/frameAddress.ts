/** Where an address of a site leads to what the site shows inside other pages. Its own pages refuse that. */
type Rule = (url: URL) => string | undefined;

const RULES = new Map<string, Rule>([
  [
    "bilibili.com",
    ({ pathname, searchParams }) => {
      const [, video, number] = /^\/video\/(?:(BV\w+)|av(\d+))/i.exec(pathname) ?? [];
      if (!video && !number) return undefined;
      const page = searchParams.get("p") ?? "1";
      return withQuery("https://player.bilibili.com/player.html", { bvid: video, aid: number, page, autoplay: "0" });
    },
  ],
  [
    "v.youku.com",
    ({ pathname, searchParams }) => {
      const video = /^\/v_show\/id_([\w=]+)/.exec(pathname)?.[1] ?? searchParams.get("vid");
      return video ? `https://player.youku.com/embed/${encodeURIComponent(video)}` : undefined;
    },
  ],
  [
    "v.qq.com",
    ({ pathname, searchParams }) => {
      const video = searchParams.get("vid") ?? /^\/x\/(?:page|cover\/\w+)\/(\w+)\.html$/.exec(pathname)?.[1];
      return video ? withQuery("https://v.qq.com/txp/iframe/player.html", { vid: video }) : undefined;
    },
  ],
  [
    "figma.com",
    (url) => {
      if (!/^\/[\w-]+\/[0-9a-z]{22,128}(\/|$)/i.test(url.pathname)) return undefined;
      const embedded = new URL(url);
      embedded.host = "embed.figma.com";
      embedded.searchParams.set("embed-host", "orvella");
      return embedded.href;
    },
  ],
]);

function withQuery(address: string, query: Record<string, string | undefined>): string {
  const url = new URL(address);
  for (const [name, value] of Object.entries(query)) if (value) url.searchParams.set(name, value);
  return url.href;
}

/** The address under which a frame shows the page, if that is another. */
export function toFrameAddress(url: URL): string | undefined {
  return RULES.get(url.hostname.replace(/^(www|m)\./, ""))?.(url);
}
