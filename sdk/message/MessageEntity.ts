import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

/** A notice of the message centre: a row of "messages". */
export class MessageEntity extends entity(
  "MessageEntity",
  {
    id: z.number(),
    bizGuid: field.optional(z.string()),
    kbGuid: field.optional(z.string()),
    docGuid: field.optional(z.string()),
    title: field.or(z.string(), ""),
    senderGuid: z.string(),
    senderId: z.string(),
    senderAlias: field.optional(z.string()),
    receiverGuid: z.string(),
    receiverId: z.string(),
    receiverAlias: field.optional(z.string()),
    version: z.number(),
    /** A `MessageType`. */
    type: z.number(),
    /** In ms since 1970. */
    created: z.number(),
    body: z.string(),
    /** Further data as JSON. */
    note: field.optional(z.string()),
    /** 1 once read. */
    readStatus: field.optional(z.number()),
    /** Not 0 once deleted. */
    deleteStatus: field.optional(z.number()),
    /** "read" and "delete" are changes made here that the server has yet to be told of. */
    status: field.or(z.enum(["normal", "read", "delete"]), "normal"),
  },
  {
    bizGuid: "biz_guid",
    kbGuid: "kb_guid",
    docGuid: "document_guid",
    senderGuid: "sender_guid",
    senderId: "sender_id",
    senderAlias: "sender_alias",
    receiverGuid: "receiver_guid",
    receiverId: "receiver_id",
    receiverAlias: "receiver_alias",
    type: "message_type",
    created: "dt_created",
    body: "message_body",
    readStatus: "read_status",
    deleteStatus: "delete_status",
  },
) {}
