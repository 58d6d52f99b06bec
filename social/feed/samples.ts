/*
 * Builds a fixed feed of one post and two hazards in the shape of `FeedLists`. The creation times
 * are counted back from `now`, so the entries look recent whenever it is called, and a caller that
 * passes its own `now` gets the same times again.
 */
import type { FeedLists } from './feed-entries.ts';

const MINUTE = 60_000;

/** What an empty feed shows where somebody demonstrates it. */
export function samples(now = Date.now()): FeedLists {
  // Gives an ISO time in UTC: with `now` at 12:00:00Z, `ago(10)` is 11:50:00.000Z. All entries
  // share one `now`, which keeps their distances exact.
  const ago = (minutes: number) => new Date(now - minutes * MINUTE).toISOString();
  return {
    posts: [
      {
        postId: 'demo-post',
        posterLabel: 'Korvel Developer',
        caption: 'Real road awareness in motion.',
        mediaType: 'image',
        mediaImageUrl: '/assets/korvel-eye/korvel-eye-loop.jpg',
        lat: 42.3601,
        lng: -71.0589,
        state: 'Massachusetts',
        city: 'Boston',
        road: 'Harbor Street',
        createdAt: ago(10),
      },
    ],
    hazards: [
      {
        hazardId: 'demo1',
        type: 'Debris In Road',
        label: 'Debris In Road 🪨',
        roadName: 'I-93 N',
        direction: 'Toward Medford',
        description: 'Detected debris in the center lane ahead. Potential hazard for all lanes.',
        sourceLabel: 'Camera + Pattern',
        confidence: 78,
        createdAt: ago(12),
      },
      {
        hazardId: 'demo2',
        type: 'Construction Ahead',
        label: 'Construction Ahead 🚧',
        roadName: 'I-95 S',
        direction: 'Toward Norfolk County',
        description: 'Right lane appears to be closed for construction ahead.',
        sourceLabel: 'Camera + Map Data',
        confidence: 91,
        confirmations: 14,
        createdAt: ago(23),
      },
    ],
  };
}
