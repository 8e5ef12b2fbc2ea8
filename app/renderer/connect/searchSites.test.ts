import { expect, test } from "vitest";
import { searchSites } from "./searchSites.ts";

const addresses = {
  "Bread Map": "breadmap",
  "Harbour Bakery": "harbourbakery",
  "Old Bakery Museum": "oldbakery",
  "Rye Club": "ryeclub",
  "Rye Club Archive and Library": "ryearchive",
  "The Society for the Study of Bread": "society",
};
const sites = Object.entries(addresses).map(([remoteSiteName, name]) => ({
  remoteSiteName,
  siteUrl: `https://${name}.veltrane.example`,
}));
const search = (term: string) => searchSites(sites, term).map(({ remoteSiteName }) => remoteSiteName);

test.each([
  ["", Object.keys(addresses)],
  ["RYE CLUB", ["Rye Club", "Rye Club Archive and Library"]],
  ["bakery", ["Old Bakery Museum", "Harbour Bakery"]],
  // One character is missing, added, or another one.
  ["harbur bakery", ["Harbour Bakery"]],
  ["harbourr bakery", ["Harbour Bakery"]],
  ["harbour bakary", ["Harbour Bakery"]],
  // A short term has no room for errors.
  ["ryx", []],
  // Begins too far behind the start of the name.
  ["bread", ["Bread Map"]],
  ["ryearchive", ["Rye Club Archive and Library"]],
  ["(.*", []],
])("%j finds the right sites, the best first", (term, names) => {
  expect(search(term)).toEqual(names);
});
