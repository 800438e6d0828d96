import './kit/base.css'
import { pageBootstrap } from './frame/page-bootstrap'

pageBootstrap(document.getElementById('root') as HTMLElement)
