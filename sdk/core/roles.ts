type ValueOf<Table> = Table[keyof Table];

/** State of a membership. */
export const RoleState = { DEFAULT: 0, ACTIVE: 1, QUIT: 2, DELETED: -1 } as const;
export type RoleState = ValueOf<typeof RoleState>;

/** Role in a team. A lower number is a stronger role. */
export const BizUserRole = { OWNER: 0, ADMIN: 10, HR: 100, GROUP_USER: 1000, GROUP_GUEST: 10_000 } as const;
export type BizUserRole = ValueOf<typeof BizUserRole>;

/** Role in a knowledge base. A lower number is a stronger role. */
export const GroupUserRole = {
  ADMIN: 0,
  SUPER: 10,
  EDITOR: 50,
  AUTHOR: 100,
  READER: 1000,
  NONE: 10_000,
  ALL: -1,
} as const;
export type GroupUserRole = ValueOf<typeof GroupUserRole>;
