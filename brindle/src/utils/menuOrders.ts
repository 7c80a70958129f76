// The `order` of the built-in menu entries; smaller numbers come first. A host places its own entries between them.

export enum QUICK_INSERT_MENUS_ORDER {
  h1 = 100,
  h2 = 200,
  h3 = 300,
  todo = 400,
  quote = 500,
  code = 600,
  link = 700,
  math = 800,
  line = 900,
  image = 1000,
  video = 1100,
  audio = 1200,
  file = 1300,
  uml = 1400,
  table = 1500,
  MAX = 100_000,
}

export enum BLOCK_MENU_ORDER {
  image = 100,
  table = 200,
  code = 300,
  office = 400,
  link = 500,
  hr = 600,
  uml = 700,
  video = 800,
  audio = 900,
  math = 1000,
  webpage = 1100,
  secondLevelHeader = 2000,
  webpageCategory = 2100,
}
