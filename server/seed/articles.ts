/**
 * A sample note. A line of its text is a paragraph, unless it begins with "## " (heading), "- " (list item),
 * "[ ] " or "[x] " (task) or "> " (quotation).
 */
interface Article {
  title: string;
  folder: string;
  tags: string[];
  text: string;
}

/** Parents before their children. */
export const FOLDERS = [
  "/My Notes/",
  "/Work/",
  "/Work/Meetings/",
  "/Work/Projects/",
  "/Reading/",
  "/Travel/",
  "/Recipes/",
  "/Journal/",
  "/Home/",
  "/Learning/",
];

export const TAGS = ["Ideas", "To do", "Reference", "Planning", "Design", "Family", "Books", "Weekend"];

export const TEAM_GROUPS = ["Product", "Design", "Engineering", "Marketing", "Handbook"];

export const PERSONAL_ARTICLES: Article[] = [
  {
    title: "Spring release plan",
    folder: "/Work/Projects/",
    tags: ["Planning", "To do"],
    text: `We ship in the second week of April. The theme is simple: everything a person did yesterday should feel faster today.
## Goals
- Search answers before the second keystroke
- The first sync of a large account takes under a minute
- No setting is needed to work on a train
## This week
[x] Agree on the scope with design
[x] Measure start-up on the oldest laptop we support
[ ] Write the announcement
[ ] Invite twenty people to the beta
> If a feature needs a tour, it is not finished yet.`,
  },
  {
    title: "Five days in Lisbon",
    folder: "/Travel/",
    tags: ["Planning", "Family"],
    text: `Stay in Alfama, walk everywhere, and take the tram only before nine. Book the Sintra train the evening before.
## Not to miss
- Sunset from the Miradouro da Graça
- The tile museum, and lunch in its courtyard
- The ferry to Cacilhas for grilled fish
## Before we leave
[x] Flights
[ ] A flat with a balcony
[ ] Shoes that can take cobblestones`,
  },
  {
    title: "Design review: the new sidebar",
    folder: "/Work/Meetings/",
    tags: ["Design"],
    text: `Maya showed three variants. Everybody found the quiet one fastest to scan, so we keep it and drop the icons on nested folders.
## Decided
- Counts appear only on hover
- Favorites move to the top
- The dark theme gets its own greys
## Next steps
[ ] Try it with 2,000 folders
[ ] Check the contrast of the selected row`,
  },
  {
    title: "Sourdough that works on weekdays",
    folder: "/Recipes/",
    tags: ["Weekend", "Reference"],
    text: `Mix in the evening, fold three times, and let the fridge do the rest. The dough forgives almost anything but a hurry.
## Ingredients
- 450 g bread flour and 50 g rye
- 360 g water, lukewarm
- 90 g lively starter
- 10 g salt
Bake for twenty minutes with the lid on at 245 °C, then twenty without. Wait an hour before cutting.`,
  },
  {
    title: "Notes on keeping a notebook",
    folder: "/Reading/",
    tags: ["Books", "Ideas"],
    text: `A note is a letter to somebody who has forgotten everything. Write down why it mattered, not only what was said.
- One idea per note, in my own words
- Link it to something I already know
- Read old notes on Fridays and throw some away
> The point of collecting is to have something to think with.`,
  },
  {
    title: "读书笔记：城市与步行",
    folder: "/Reading/",
    tags: ["Books"],
    text: `一座适合步行的城市，街道要短，路口要多，沿街要有值得停下来的小店。
## 三点体会
- 人们愿意走多远，取决于路上有多少东西可看
- 树荫和长椅比宽阔的广场更有用
- 好的街区白天和夜晚都有人`,
  },
  {
    title: "A quiet Sunday",
    folder: "/Journal/",
    tags: ["Family", "Weekend"],
    text: `Fog on the river until ten. We took the long way to the market and came home with quinces that nobody knows how to cook.
In the afternoon I fixed the bicycle light at last and read until it was too dark to see the page.`,
  },
  {
    title: "Balcony garden",
    folder: "/Home/",
    tags: ["To do", "Weekend"],
    text: `The south corner gets six hours of sun, enough for tomatoes. Mint stays in its own pot this year.
[x] Order seeds
[ ] Sow basil on the windowsill
[ ] Build a shelf for the herbs
[ ] Ask the neighbours about watering in August`,
  },
  {
    title: "Questions for customer interviews",
    folder: "/Work/",
    tags: ["Reference", "Ideas"],
    text: `Ask about the last time it happened, never about what they would do. Then be silent for longer than is comfortable.
- What were you trying to get done?
- Where did you look first?
- What did you do when that failed?
- Who else had to be involved?`,
  },
  {
    title: "Spanish: the two past tenses",
    folder: "/Learning/",
    tags: ["Reference"],
    text: `The imperfect paints the scene and the preterite moves the story on. Most sentences that feel hard need both.
- Llovía cuando salimos del café
- De niña vivía junto al mar
- Ayer terminé el libro`,
  },
  {
    title: "Ideas for the winter",
    folder: "/My Notes/",
    tags: ["Ideas"],
    text: `Things to try once the evenings are long, in no particular order.
- Bind the travel photographs into a real book
- Learn three songs well enough to play for others
- Cook through one chapter of a cookbook
- Map every public staircase in town`,
  },
  {
    title: "Weekly review",
    folder: "/My Notes/",
    tags: ["Planning", "To do"],
    text: `A good week: the prototype is in people's hands and the inbox is empty. Too many meetings on Wednesday again.
## Next week
[ ] Keep two mornings free for writing
[ ] Send the budget to Daniel
[x] Book the dentist`,
  },
  {
    title: "Miso soup with mushrooms",
    folder: "/Recipes/",
    tags: ["Family"],
    text: `Soak the kombu while the rice cooks. Brown the mushrooms first, and stir the miso in off the heat so that it keeps its scent.
- A piece of kombu and a handful of shiitake
- Silken tofu, spring onions
- Three spoons of white miso`,
  },
  {
    title: "Packing list for the mountains",
    folder: "/Travel/",
    tags: ["Reference", "Weekend"],
    text: `Three days from hut to hut, with the pack under eight kilos.
[x] Rain jacket and a warm layer
[x] Paper map
[ ] Sleeping bag liner
[ ] Cash for the huts`,
  },
  {
    title: "One-to-one with Daniel",
    folder: "/Work/Meetings/",
    tags: ["To do"],
    text: `He would like to lead the search work and needs a second person for a month. We agreed to decide after the beta.
[ ] Talk to Lin about her plans
[ ] Share the notes from the conference`,
  },
  {
    title: "How tides work",
    folder: "/Learning/",
    tags: ["Reference", "Ideas"],
    text: `The moon pulls harder on the near side of the earth than on the far side, which stretches the oceans into two bulges.
Spring tides come at new and full moon, when the sun pulls along the same line.`,
  },
];

export const TEAM_ARTICLES: Pick<Article, "title" | "text">[] = [
  {
    title: "How we work",
    text: `We write things down before we meet, and we meet to decide. Anybody may change this page.
- Small steps, shown early
- Whoever finds a problem owns it until somebody else does
- Friday afternoons are for tidying up`,
  },
  {
    title: "Goals for the quarter",
    text: `Three goals, each with one name beside it. Everything else waits.
[x] Halve the time to a person's first note (Maya)
[ ] Answer every support request within a day (Daniel)
[ ] Publish the handbook in Chinese (Lin)`,
  },
  {
    title: "What we learned from the beta",
    text: `People loved working offline and did not find the tags. Nobody asked for more settings.
## To change
- Show tags in the note list
- Say plainly when everything is synchronised`,
  },
];
