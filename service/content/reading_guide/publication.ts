import { groupBy } from '../../../src/common/group_by.ts';
import profiles from './authors.json' with { type: 'json' };
import genres from './genres.json' with { type: 'json' };
import allWorks from './works.json' with { type: 'json' };

export type Work = (typeof allWorks)[number];

/** In the recommended order. */
export const works: readonly Work[] = allWorks.toSorted((a, b) => a.sort - b.sort);
export const languages = [...new Set(works.map(({ language }) => language))];
export { genres, profiles };

/** Everybody with a work here, also those without a profile; those with the most works first. */
export const authors = [...groupBy(works, (work) => work.author_id ?? work.author.toLowerCase())]
  .map(([key, own]) => {
    const profile = profiles.find(({ id }) => id === key);
    const name = profile?.name_orig ?? own[0]!.author;
    const otherNames = Object.values(profile?.localizations ?? {}).map((texts) => texts.name);
    const popularity = Math.max(...own.map((work) => work.popularity));
    return {
      works: own,
      names: [name, ...otherNames, ...own.map(({ author }) => author)],
      row: { key, author_id: profile?.id ?? null, name, item_count: own.length, popularity },
    };
  })
  .sort((a, b) => b.works.length - a.works.length || b.row.popularity - a.row.popularity);

export function hasLevel({ difficulty }: Work, level: number): boolean {
  return difficulty.min <= level && level <= difficulty.max;
}

/** Every name by which a reader may search for the work. */
export function namesOf(work: Work): string[] {
  const titles = Object.values(work.localizations).map(({ title }) => title);
  return [work.title, ...titles, ...authors.find((author) => author.works.includes(work))!.names];
}
