/*
 * Keeps certificates by the guid of their user or team, and reports a row without a usable modulus
 * as absent, so that CertService goes on to ask the server.
 */
import type { Container } from "../core/Container.ts";
import { Repository } from "../core/Repository.ts";
import { CertEntity, holdsCert } from "./CertEntity.ts";

/** The table "certs". */
export class CertRepository extends Repository<CertEntity, [userOrBizGuid: string]> {
  constructor(container: Container) {
    super(container, "certs", CertEntity);
  }

  override async get(userOrBizGuid: string): Promise<CertEntity | undefined> {
    const cert = await super.get(userOrBizGuid);
    return holdsCert(cert) ? cert : undefined;
  }
}
