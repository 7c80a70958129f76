/** Where an address of a site leads to what the site shows inside other pages. Its own pages refuse that. */
type Rule = (url: URL) => string | undefined;

const bilibili: Rule = ({ pathname, searchParams }) => {
  const [, named, aid] = /^\/video\/(?:(BV\w+)|av(\d+))/i.exec(pathname) ?? [];
  // The address of a playlist names the video that plays.
  const bvid = named ?? searchParams.get("bvid");
  if (!bvid && !aid) return undefined;
  const [page, t] = [searchParams.get("p") ?? "1", searchParams.get("t")];
  return withQuery("https://player.bilibili.com/player.html", { bvid, aid, page, t, autoplay: "0" });
};

const youku: Rule = ({ pathname, searchParams }) => {
  const video = /^\/(?:v_show|video)\/id_([\w=]+)/.exec(pathname)?.[1] ?? searchParams.get("vid");
  return video ? `https://player.youku.com/embed/${encodeURIComponent(video)}` : undefined;
};

const tencentVideo: Rule = ({ pathname, searchParams }) => {
  // The player's own address may say more.
  if (pathname.includes("/iframe/")) return undefined;
  const vid = searchParams.get("vid") ?? /^\/x\/(?:page|cover\/\w+)\/(\w+)\.html$/.exec(pathname)?.[1];
  return vid ? withQuery("https://v.qq.com/txp/iframe/player.html", { vid }) : undefined;
};

const figma: Rule = (url) => {
  if (!/^\/[\w-]+\/[0-9a-z]{22,128}(\/|$)/i.test(url.pathname)) return undefined;
  const embedded = new URL(url);
  embedded.host = "embed.figma.com";
  embedded.searchParams.set("embed-host", "orvella");
  return embedded.href;
};

/** By host, without "www." and "m.". */
const RULES = new Map([
  ["bilibili.com", bilibili],
  ["v.youku.com", youku],
  ["youku.com", youku],
  ["v.qq.com", tencentVideo],
  ["figma.com", figma],
]);

function withQuery(address: string, query: Record<string, string | null | undefined>): string {
  const url = new URL(address);
  for (const [name, value] of Object.entries(query)) if (value) url.searchParams.set(name, value);
  return url.href;
}

/** The address under which a frame shows the page, if that is another. */
export function toFrameAddress(url: URL): string | undefined {
  return RULES.get(url.hostname.replace(/^(www|m)\./, ""))?.(url);
}
