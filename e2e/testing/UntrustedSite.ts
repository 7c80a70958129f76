import { once } from "node:events";
import { type AddressInfo, connect } from "node:net";
import { pipeline } from "node:stream";
import { createServer } from "node:tls";

/** Made for this, signed by itself, and valid until 2126. */
const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgGdRrONb8EKLT1QhG
EE+7AjFQEehCTiiF13JMMsWnZmihRANCAARrSHEPGfiFJndGKARwmEppa5C50Dsj
9VB7XlizyfRiEfZuHSI41z3ivDMpySAuSYnQn0GElG/KF6t1VXuuWm22
-----END PRIVATE KEY-----`;
const cert = `-----BEGIN CERTIFICATE-----
MIIBfjCCASWgAwIBAgIUIgkpiDvTS6ywQh5gQnPL2ghsC04wCgYIKoZIzj0EAwIw
FDESMBAGA1UEAwwJbG9jYWxob3N0MCAXDTI2MTIzMTA5Mzc0M1oYDzIxMjYxMjA3
MDkzNzQzWjAUMRIwEAYDVQQDDAlsb2NhbGhvc3QwWTATBgcqhkjOPQIBBggqhkjO
PQMBBwNCAARrSHEPGfiFJndGKARwmEppa5C50Dsj9VB7XlizyfRiEfZuHSI41z3i
vDMpySAuSYnQn0GElG/KF6t1VXuuWm22o1MwUTAdBgNVHQ4EFgQUUgf0KONWz3De
tytuXO6rWgB4bT4wHwYDVR0jBBgwFoAUUgf0KONWz3DetytuXO6rWgB4bT4wDwYD
VR0TAQH/BAUwAwEB/zAKBggqhkjOPQQDAgNHADBEAiBYq3RTWRLwKGeRH6/30XLA
22TjTyH5WqTV0j1oyayOUgIgHraM5kN96pXH41Mg0VBt7E6Tj4lHUnPNVuGjbQUo
HmM=
-----END CERTIFICATE-----`;

/** A server behind HTTPS, with a certificate that no browser trusts. */
export class UntrustedSite {
  url = "";
  private readonly server = createServer({ key, cert });

  static async of(serverUrl: string): Promise<UntrustedSite> {
    const site = new UntrustedSite();
    const port = Number(new URL(serverUrl).port);
    site.server.on("secureConnection", (client) =>
      pipeline(client, connect({ port, host: "127.0.0.1" }), client, () => {}),
    );
    await once(site.server.listen(0, "127.0.0.1"), "listening");
    site.url = `https://localhost:${(site.server.address() as AddressInfo).port}`;
    return site;
  }

  dispose(): void {
    this.server.close();
  }
}
