import { EventEmitter } from 'node:events';

/** What has just happened between drivers, told by their public ids. */
export interface News {
  post: [driver: string, postId: string];
  request: [asker: string, asked: string];
  message: [sender: string, receiver: string];
}

export const socialNews = () => new EventEmitter<News>();
export type SocialNews = ReturnType<typeof socialNews>;
