import { Suspense } from 'react'
import { Navigate, Route, Routes } from 'react-router'
import { isWindowsDesktop } from '../frame/bridge'
import { ErrorBoundary } from '../frame/errors/error-boundary'
import { lazyPage } from '../frame/lazy-page'
import { GameLinkContext } from '../studio/guide/game-link'
import { AccountLayout, OpenLayout } from './account-layout'
import { AdminsOnly } from './admins-only'
import { AppUpdateGate } from './app-update-gate'
import { GuestOnly } from './guest-only'
import { ShellLayout } from './shell/shell-layout'
import { StatsLayout } from './stats-layout'

const SignInPage = lazyPage(() => import('../sign-in/sign-in-page'))
const RegisterPage = lazyPage(() => import('../sign-in/register-page'))
const ForgotPasswordPage = lazyPage(() => import('../sign-in/forgot-password-page'))
const SettingsPage = lazyPage(() => import('../settings/settings-page'))

const PlayPage = lazyPage(() => import('../play/play-page'))
const GameLink = lazyPage(() => import('../play/live/game-link'))
const StudioCourseDirectoryPage = lazyPage(() => import('../play/studio-course-directory-page'))

const CourseDraftProvider = lazyPage(() => import('../draft/course-draft-provider'))
const GuideRouteSwitch = lazyPage(() => import('../studio/guide-route-switch'))
const StudioStepRedirect = lazyPage(() => import('../studio/studio-step-redirect'))
const StudioRedirect = lazyPage(() => import('../studio/studio-redirect'))

const TournamentsPage = lazyPage(() => import('../player/tournaments-page'))
const ChallengesPage = lazyPage(() => import('../player/challenges-page'))
const StatsPage = lazyPage(() => import('../player/stats-page'))
const ProfilePage = lazyPage(() => import('../player/profile-page'))
const RoundPage = lazyPage(() => import('../player/round-page'))
const RangeSessionPage = lazyPage(() => import('../player/range-session-page'))

const MyAssetsPage = lazyPage(() => import('../assets/my-assets-page'))
const AssetInboxUploader = lazyPage(() => import('../assets/asset-inbox-uploader'))
const CourseEngineUpgrades = lazyPage(() => import('../ue5/upgrades/course-engine-upgrades'))

const AdminShell = lazyPage(() => import('../admin/admin-shell'))
const AdminContentPage = lazyPage(() => import('../admin/admin-content-page'))
const SupportInboxPage = lazyPage(() => import('../admin/support-inbox-page'))
const AdminTournamentsPage = lazyPage(() => import('../admin/admin-tournaments-page'))
const AdminChallengesPage = lazyPage(() => import('../admin/admin-challenges-page'))
const AdminInsightsPage = lazyPage(() => import('../admin/admin-insights-page'))
const AdminLogsPage = lazyPage(() => import('../admin/admin-logs-page'))
const DeepRoughLabelsPage = lazyPage(() => import('../admin/deep-rough-labels-page'))

/** For developers. */
const devPages = import.meta.env.DEV
  ? [
      { path: '/dev/editor', Page: lazyPage(() => import('../studio/map-editor-page')) },
      { path: '/dev/layout', Page: lazyPage(() => import('../studio/layout-picture-page')) },
      { path: '/dev/map', Page: lazyPage(() => import('../studio/map-picture-page')) },
      { path: '/kit', Page: lazyPage(() => import('../kit/kit-page')) },
    ]
  : []

export function AppRoutes() {
  return (
    <AppUpdateGate>
      <ErrorBoundary label="asset inbox" fallback={() => null}>
        <Suspense>
          <AssetInboxUploader />
        </Suspense>
      </ErrorBoundary>
      <PageRoutes />
    </AppUpdateGate>
  )
}

/** Every address of the page. */
export function PageRoutes() {
  const hasEditorProject = isWindowsDesktop()

  return (
    <Routes>
      <Route element={<ShellLayout />}>
        <Route element={<GuestOnly />}>
          <Route path="/login" element={<SignInPage />} />
          <Route path="/register" element={<RegisterPage />} />
        </Route>
        <Route path="/forgot-password" element={<ForgotPasswordPage />} />

        <Route element={<OpenLayout />}>
          <Route path="/app/tournaments" element={<TournamentsPage />} />
          <Route path="/app/challenges" element={<ChallengesPage />} />
        </Route>

        <Route element={<AccountLayout />}>
          <Route path="/accounts/add" element={<SignInPage addAccount />} />
          <Route path="/accounts/register" element={<RegisterPage addAccount />} />
          <Route path="/app/play" element={<PlayPage />} />

          <Route
            path="/app/play/courses/:directoryId/guide"
            element={
              <GameLinkContext value={GameLink}>
                <CourseDraftProvider />
              </GameLinkContext>
            }
          >
            <Route index element={<GuideRouteSwitch />} />
            <Route path=":step" element={<GuideRouteSwitch />} />
          </Route>
          {/* Addresses of the earlier studio, still found in links. */}
          <Route path="/app/play/courses/:directoryId/edit" element={<CourseDraftProvider />}>
            <Route index element={<Navigate to="details" replace />} />
            <Route path="details" element={<StudioStepRedirect step="details" />} />
            <Route path="terrain" element={<StudioStepRedirect step="terrain" />} />
            <Route path="layout" element={<StudioStepRedirect step="layout" />} />
            <Route path="osm" element={<StudioStepRedirect step="osm" />} />
            <Route path="map" element={<StudioStepRedirect />} />
          </Route>

          <Route path="/app/settings" element={<SettingsPage />} />
          {hasEditorProject && (
            <>
              <Route path="/app/courses" element={<StudioCourseDirectoryPage />} />
              <Route path="/app/courses/:courseId/studio" element={<StudioRedirect />} />
              <Route path="/app/courses/:courseId/studio/:step" element={<StudioRedirect />} />
            </>
          )}
          <Route path="/app/profile" element={<ProfilePage />} />
          <Route path="/app/assets" element={<MyAssetsPage />} />

          <Route
            path="/app/admin"
            element={
              <AdminsOnly>
                <AdminShell isWindowsDesktop={hasEditorProject} />
              </AdminsOnly>
            }
          >
            <Route
              index
              element={<Navigate to={hasEditorProject ? 'upgrades' : 'support'} replace />}
            />
            {hasEditorProject && <Route path="upgrades" element={<CourseEngineUpgrades />} />}
            <Route path="content" element={<AdminContentPage />} />
            <Route path="support" element={<SupportInboxPage />} />
            <Route path="tournaments" element={<AdminTournamentsPage />} />
            <Route path="challenges" element={<AdminChallengesPage />} />
            <Route path="insights" element={<AdminInsightsPage />} />
            <Route path="logs" element={<AdminLogsPage />} />
            <Route path="deep-rough-labels" element={<DeepRoughLabelsPage />} />
          </Route>

          <Route
            element={
              <StatsLayout>
                <StatsPage />
              </StatsLayout>
            }
          >
            <Route path="/app/stats" element={null} />
            <Route path="/app/rounds/:roundId" element={<RoundPage />} />
            <Route path="/app/range-sessions/:sessionId" element={<RangeSessionPage />} />
          </Route>
        </Route>
      </Route>
      {devPages.map(({ path, Page }) => (
        <Route
          key={path}
          path={path}
          element={
            <Suspense>
              <Page />
            </Suspense>
          }
        />
      ))}
      <Route path="*" element={<Navigate to="/app/play" replace />} />
    </Routes>
  )
}
