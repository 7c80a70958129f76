// Each key names a colour style of the editor; the value is how the palette shows it.

export const FontColorArr = [
  { key: "style-color-0", value: "#FF403C" },
  { key: "style-color-1", value: "#FF8B01" },
  { key: "style-color-2", value: "#F2C750" },
  { key: "style-color-3", value: "#0D9C6C" },
  { key: "style-color-4", value: "#448AFF" },
  { key: "style-color-5", value: "#8251DD" },
  { key: "style-color-6", value: "#7084A4" },
];

/** Pale and strong tints. Both rows show in either theme. */
export const FontBackgroundColorArr = {
  light: [
    { key: "style-bg-color-0", value: "#FFDBDC" },
    { key: "style-bg-color-1", value: "#FFE0AD" },
    { key: "style-bg-color-2", value: "#FFF48E" },
    { key: "style-bg-color-3", value: "#CEF2DF" },
    { key: "style-bg-color-4", value: "#D1E6FF" },
    { key: "style-bg-color-5", value: "#E9DFFF" },
    { key: "style-bg-color-6", value: "#E6E9ED" },
  ],
  dark: [
    { key: "style-bg-color-7", value: "#FF6F64" },
    { key: "style-bg-color-8", value: "#FFA72B" },
    { key: "style-bg-color-9", value: "#FDE645" },
    { key: "style-bg-color-10", value: "#28D17B" },
    { key: "style-bg-color-11", value: "#89B5FF" },
    { key: "style-bg-color-12", value: "#CB90FD" },
    { key: "style-bg-color-13", value: "#B9BFC8" },
  ],
};
