import { installInOrder } from '../../browser/install.ts';
import { installComposer } from '../../social/composer/composer.ts';

installInOrder([['composer', installComposer]]);
