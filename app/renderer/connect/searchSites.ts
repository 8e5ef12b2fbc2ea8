interface SearchedSite {
  siteUrl: string;
  remoteSiteName: string;
}

/** A text matches up to this score. Each error counts as its part of the term, and each character before the match 1 %. */
const worstScore = 0.2;
/** In a text, a match begins among this many characters. */
const searchedLength = 20;
/** Even the best matches keep a score, since scores are multiplied. A text that is the term itself beats them all. */
const startScore = 0.001;
const sameScore = 1e-9;

/** Finds sites by their names and addresses, also with a typing error. The best come first. */
export function searchSites<Site extends SearchedSite>(sites: readonly Site[], term: string): readonly Site[] {
  if (!term) return sites;
  const text = term.toLowerCase();
  return sites
    .map((site) => ({ site, rank: rankSite(site, text) }))
    .filter(({ rank }) => rank < 1)
    .toSorted((one, other) => one.rank - other.rank)
    .map(({ site }) => site);
}

/** The lower, the better. Sites that don't match get 1. */
function rankSite({ siteUrl, remoteSiteName }: SearchedSite, term: string): number {
  return [siteUrl, remoteSiteName].reduce((rank, field) => {
    const score = scoreText(field.toLowerCase(), term);
    if (score > worstScore) return rank;
    const wordCount = field.split(/\s+/).length;
    return rank * Math.max(score, sameScore) ** (1 / Math.sqrt(wordCount));
  }, 1);
}

/** The score of the best place in the text, where characters of the term may be missing, added or others. */
function scoreText(text: string, term: string): number {
  if (text === term) return 0;
  const errorScore = 1 / term.length;
  // For each place in the text, the score of the part of the term so far that ends there.
  let scores = Array.from({ length: text.length + 1 }, (_, start) => (start < searchedLength ? start / 100 : Infinity));
  for (const letter of term.split("")) {
    const next = [scores[0]! + errorScore];
    for (let end = 1; end <= text.length; end++) {
      const replaced = scores[end - 1]! + (text[end - 1] === letter ? 0 : errorScore);
      next.push(Math.min(replaced, scores[end]! + errorScore, next[end - 1]! + errorScore));
    }
    scores = next;
  }
  // Sums of fractions may be a little too large.
  return Math.max(Math.min(...scores) - 1e-9, startScore);
}
