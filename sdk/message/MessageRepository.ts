import type { Container } from "../core/Container.ts";
import { Repository } from "../core/Repository.ts";
import { MessageEntity } from "./MessageEntity.ts";

/** The user's messages. */
export class MessageRepository extends Repository<MessageEntity, [id: number]> {
  constructor(container: Container) {
    super(container, "messages", MessageEntity);
  }

  query(where: Pick<MessageEntity, "status"> | { readStatus: number }): Promise<MessageEntity[]> {
    return this.table.where(where).toArray();
  }

  override async delete(...ids: number[]): Promise<void> {
    await this.table.bulkDelete(ids);
  }
}
