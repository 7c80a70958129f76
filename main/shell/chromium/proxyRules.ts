const DEFAULT_PORTS = { http: 80, https: 443, socks5: 1080 };

export interface ProxyAddress {
  protocol: keyof typeof DEFAULT_PORTS;
  host: string;
  port: number;
}

function readAddress(text: string, usualProtocol: string): ProxyAddress | undefined {
  const [, named = usualProtocol, host = "", port] = /^(?:(\w+):\/\/)?(.*?)(?::(\d+))?\/?$/.exec(text) ?? [];
  const protocol = named.toLowerCase();
  if (protocol === "direct") return undefined;
  const known = protocol === "socks" ? "socks5" : protocol;
  if (known !== "http" && known !== "https" && known !== "socks5") throw new Error(`unsupported proxy "${protocol}"`);
  return { protocol: known, host: host.replace(/^\[|\]$/g, ""), port: port ? Number(port) : DEFAULT_PORTS[known] };
}

/**
 * The proxy that rules such as "proxy.lan:8080", "socks5://proxy.lan" or "http=a.lan;https=b.lan:3128" name for a
 * scheme; nothing for a direct connection. Of a list of fall-backs only the first counts.
 * @throws for a kind of proxy that we cannot speak to: going round it would not be what the person asked for.
 */
export function chooseProxy(rules: string, scheme: "http" | "https"): ProxyAddress | undefined {
  const byScheme = new Map<string, string>();
  for (const rule of rules.replace(/\s/g, "").split(";").filter(Boolean)) {
    const [, name = "", proxy = ""] = /^(?:(\w+)=)?([^,]*)/.exec(rule) ?? [];
    byScheme.set(name, proxy);
  }
  const own = byScheme.get(scheme) ?? byScheme.get("");
  if (own) return readAddress(own, "http");
  const socks = byScheme.get("socks");
  return socks ? readAddress(socks, "socks5") : undefined;
}
