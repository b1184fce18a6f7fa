/*
 * Turns the JSON of an author into a typed profile, field by field. A failed check throws, so a
 * caller gets a whole profile or none. The portrait has a reader of its own, which runs when there
 * is a portrait at all.
 */
import { checkedAddress, checkedString } from '../public/checked_fields.ts';
import { field, type Localizations } from './guide_fields.ts';

export interface GuideAuthorPortrait {
  readonly imageUrl: string;
  readonly sourceUrl: string;
  readonly credit: string;
  readonly license: string;
}

export interface GuideAuthorProfile {
  readonly id: string;
  /** As the author's own language writes it. */
  readonly nameOrig: string;
  /** "" when not known. */
  readonly nameLanguage: string;
  readonly writingLanguages: readonly string[];
  /**
   * Keyed by lower-cased tag; a text in a record may be empty.
   */
  readonly localizations: Localizations<'name' | 'country' | 'bio'>;
  readonly sources: readonly string[];
  readonly portrait: GuideAuthorPortrait | undefined;
}

/**
 * A missing language of the name becomes "", and a missing portrait stays undefined. One that is
 * present but malformed fails the whole profile.
 */
export function readGuideAuthorProfile(value: unknown): GuideAuthorProfile {
  const json = field.object(value);
  return {
    id: field.id(json['id']),
    nameOrig: checkedString(json['name_orig'], 240),
    nameLanguage: field.optional(json['name_language'], field.language) ?? '',
    writingLanguages: field.list(json['writing_languages'], 8, field.language),
    localizations: field.localized(json['localizations'], { name: 240, country: 120, bio: 1000 }),
    sources: field.urls(json['sources']),
    portrait: field.optional(json['portrait'], readPortrait),
  };
}

function readPortrait(value: unknown): GuideAuthorPortrait {
  const json = field.object(value);
  return {
    imageUrl: checkedAddress(json['image_url']),
    sourceUrl: checkedAddress(json['source_url']),
    credit: checkedString(json['credit'], 240),
    license: checkedString(json['license'], 160),
  };
}
