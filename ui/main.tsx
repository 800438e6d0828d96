import './kit/base.css'
import { pageBootstrap } from './app/page-bootstrap'
import { bringBackLogins } from './frame/session'

void bringBackLogins().then(() => pageBootstrap(document.getElementById('root') as HTMLElement))
