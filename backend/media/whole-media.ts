/*
 * Moves the rows of the old media table that a post or hazard refers to into media_files and
 * media_pieces, then drops that table in the same transaction.
 */
import type { Records } from '../database.ts';

/** Earlier versions kept each photo and video whole, and also those that belong to nothing. */
export function cutWholeMedia(records: Records, pieceBytes: number): void {
  // Dropping the table marks the work as done, so later calls end here.
  if (!records.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'media'").get()) return;
  const owners = `
    SELECT device_id, fields FROM posts UNION ALL
    SELECT device_id, fields FROM hazards`;
  // Number 0 exists even for empty bytes. With 10 bytes and pieceBytes 4, numbers 0, 1 and 2 start
  // at bytes 1, 5 and 9.
  records.exec(`
    BEGIN;
    INSERT INTO media_files (id, type, size, device_id, created_at)
    SELECT media.id, type, LENGTH(bytes), owner.device_id, 0 FROM media
    JOIN (${owners}) AS owner ON media.id IN (
      REPLACE(fields ->> 'imageUrl', '/api/korvel-tambo/media/', ''), REPLACE(fields ->> 'videoUrl', '/api/korvel-tambo/media/', '')
    );
    WITH RECURSIVE pieces (media_id, number, size) AS (
      SELECT id, 0, size FROM media_files WHERE created_at = 0 UNION ALL
      SELECT media_id, number + 1, size FROM pieces WHERE (number + 1) * ${pieceBytes} < size
    )
    INSERT INTO media_pieces (media_id, number, bytes)
    SELECT media_id, number, SUBSTR(bytes, number * ${pieceBytes} + 1, ${pieceBytes}) FROM pieces JOIN media ON media.id = media_id;
    DROP TABLE media;
    COMMIT`);
}
