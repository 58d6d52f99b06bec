/*
 * Keeps the platform's posts and the reactions to them, and answers the requests that list, rate
 * and delete them. At the start the invented posts are written into the records; afterwards a
 * request's viewer is found through `sessions`, rows are read with prepared statements, and
 * `shown` turns a row into what the client gets. Sums aren't written back: `countsOf` adds the
 * reaction rows to the numbers a post was invented with. The tables must exist before
 * `postEndpoints` runs, because it prepares its statements at once.
 */
import type { Express, Request, Response } from 'express';
import type { Records } from '../database.ts';
import { type Fields, readFields, readNumber, readText } from '../input.ts';
import { ifThereIsRoom } from '../room.ts';
import { inventedPosts } from './invented-posts.ts';
import type { Notify } from './notifications.ts';
import { type Person, personOf } from './people.ts';
import type { Sessions } from './sessions.ts';

interface PostRow {
  id: string;
  person: string;
  /**
   * JSON of the post without its id, author and age, which have columns of their own.
   */
  fields: string;
  created_at: number;
}

/** Names under which friends' posts have gone in the platform's time. */
const FRIENDS = ['friends', 'friends_family'];
const MOST_POSTS = 100;
const COOLDOWN_MS = 24 * 60 * 60_000;

export function postEndpoints(app: Express, records: Records, sessions: Sessions, notify: Notify): void {
  // A known id gets its fields and time anew and is no longer deleted, while its reactions, in
  // another table, stay.
  const keep = records.prepare(`
    INSERT INTO platform_posts (id, person, fields, created_at) VALUES (?, ?, ?, ?)
    ON CONFLICT (id) DO UPDATE SET fields = excluded.fields, created_at = excluded.created_at, is_deleted = 0`);
  // Told anew at every start, so that the feed is always of today, and whole: anybody can be any of these people.
  const tellAnew = records.transaction(() => {
    for (const { id, author, minutesAgo, ...fields } of inventedPosts()) {
      // A post told as 90 minutes old is dated 5,400,000 ms before the start.
      keep.run(id, author.id, JSON.stringify(fields), Date.now() - minutesAgo * 60_000);
    }
  });
  ifThereIsRoom(tellAnew);

  const list = records.prepare<[], PostRow>('SELECT * FROM platform_posts WHERE is_deleted = 0 ORDER BY created_at DESC, id');
  const find = records.prepare<[string], PostRow>('SELECT * FROM platform_posts WHERE id = ? AND is_deleted = 0');
  const drop = records.prepare('UPDATE platform_posts SET is_deleted = 1 WHERE id = ?');
  const count = records.prepare<[string, string], number>('SELECT COUNT(*) FROM platform_reactions WHERE post = ? AND value = ?').pluck();
  const findReaction = records.prepare<[string, string], { value: string; reacted_at: number }>(
    'SELECT value, reacted_at FROM platform_reactions WHERE post = ? AND person = ?',
  );
  // Post and person together are the key, so a changed mind replaces the earlier row and nobody
  // counts twice.
  const react = records.prepare('INSERT OR REPLACE INTO platform_reactions (post, person, value, reacted_at) VALUES (?, ?, ?, ?)');
  const takeBack = records.prepare('DELETE FROM platform_reactions WHERE post = ? AND person = ?');

  // With 12 in the fields and 3 rows of `positive`, the answer is 15. `COUNT(*)` gives a row even
  // when there are no reactions, hence the `!`.
  const countsOf = ({ id, fields }: PostRow) => {
    const { positiveMirzoCount = 0, negativeMirzoCount = 0, shareCount = 0 } = JSON.parse(fields) as Record<string, number>;
    return {
      positiveMirzoCount: positiveMirzoCount + count.get(id, 'positive')!,
      negativeMirzoCount: negativeMirzoCount + count.get(id, 'negative')!,
      shareCount,
    };
  };

  // The order of the object matters: stored fields may override what stands above them, but the
  // sums and `canManage` come later and win over the numbers in the fields. The row's person must
  // be in PEOPLE, or this throws. Without a viewer, `canManage` is false.
  function shown(row: PostRow, viewer: Person | undefined): Fields {
    const author = personOf(row.person)!;
    return {
      _id: row.id,
      status: 'public',
      visibilityScope: 'public_feed',
      authorUserId: author.id,
      authorDisplayName: author.displayName,
      authorUsername: author.username,
      authorAvatarUrl: author.avatarUrl,
      createdAt: new Date(row.created_at).toISOString(),
      ...(JSON.parse(row.fields) as Fields),
      ...countsOf(row),
      canManage: viewer?.id === author.id,
    };
  }

  function posts(request: Request): Fields[] {
    const mode = readText(request.query.mode) ?? 'all';
    // `friends` and `friends_family` find each other's posts; another mode has to match exactly.
    const isWanted = (post: Fields) => mode === 'all' || post.mode === mode || (FRIENDS.includes(mode) && FRIENDS.includes(String(post.mode)));
    const limit = readNumber(request.query.limit, 1, MOST_POSTS) ?? MOST_POSTS;
    const viewer = sessions.personOf(request);
    // Filtered before it is cut: if 5 of 30 posts fit the mode, a limit of 5 gives all five,
    // wherever they stand in the list.
    return list.all().map((row) => shown(row, viewer)).filter(isWanted).slice(0, limit);
  }

  const refuse = (response: Response, status: number, error: string, more = {}) => void response.status(status).json({ ok: false, error, ...more });

  for (const path of ['/feed', '/posts', '/api/posts']) {
    app.get(path, (request, response) => void response.json({ ok: true, posts: posts(request) }));
  }

  app.post('/posts/:id/react', (request, response) => {
    const { value, confirmRemove } = readFields(request.body);
    const viewer = sessions.personOf(request);
    const post = find.get(request.params.id);
    if (!viewer) return refuse(response, 401, 'login_required');
    if (!post) return refuse(response, 404, 'post_not_found');
    if (value !== 'positive' && value !== 'negative') return refuse(response, 400, 'unknown_reaction');

    const earlier = findReaction.get(post.id, viewer.id);
    if (confirmRemove === true) {
      // Taking back needs the value of the reaction that is there. With another value, or no
      // reaction, nothing changes and the answer is still ok.
      if (earlier?.value === value) takeBack.run(post.id, viewer.id);
    } else if (earlier?.value === value) {
      return refuse(response, 409, 'reaction_already_exists', countsOf(post));
    } else if (earlier && Date.now() - earlier.reacted_at < COOLDOWN_MS) {
      // Reached by a switch to the other value: 23 hours after the earlier reaction it is refused,
      // after 24 it goes through.
      return refuse(response, 429, 'reaction_cooldown_active', countsOf(post));
    } else {
      react.run(post.id, viewer.id, value, Date.now());
      if (post.person !== viewer.id) {
        const { title, body } = JSON.parse(post.fields) as Fields;
        // The second argument is the same for one post and one reactor, however often they change
        // their mind.
        notify(post.person, `reaction-${post.id}-${viewer.id}`, {
          type: 'mirzo_received',
          title: `${viewer.displayName} reacted to your post`,
          body: title ?? body,
          url: '/feed',
        });
      }
    }
    // Counted again after the write, so the sums include what has just happened.
    response.json({ ok: true, ...countsOf(post) });
  });

  app.delete('/posts/:id', (request, response) => {
    const viewer = sessions.personOf(request);
    const post = find.get(request.params.id);
    if (!viewer) return refuse(response, 401, 'login_required');
    if (!post) return refuse(response, 404, 'post_not_found');
    if (post.person !== viewer.id) return refuse(response, 403, 'not_your_post');
    // The row stays, but `find` no longer sees it, so deleting it twice gives 404.
    drop.run(post.id);
    response.json({ ok: true });
  });
}
