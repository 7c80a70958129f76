/** The pages of the share popover. */
export const SharePageContent = { SHARE: 0, INVITE: 1, MEMBERS: 2, QRCODE: 3 } as const;
export type SharePageContent = (typeof SharePageContent)[keyof typeof SharePageContent];
