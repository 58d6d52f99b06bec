import { installInOrder } from '../../browser/install.ts';
import { installComposer } from '../../social/composer.ts';

installInOrder([['composer', installComposer]]);
