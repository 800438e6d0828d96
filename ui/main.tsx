import './kit/base.css'
import { pageBootstrap } from './app/page-bootstrap'

pageBootstrap(document.getElementById('root') as HTMLElement)
