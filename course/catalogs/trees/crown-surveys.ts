/** Crown sizes by tree height, measured from airborne laser surveys of golf courses. */

export interface CrownSurvey {
  course: string
  survey: string
  table: readonly (readonly [heightM: number, crownM: number, count: number])[]
  /**
   * Trees closer than this share of their mean crown stand too close; 0 thins
   * nothing, and a survey without a factor is not used.
   */
  spacingFactor: number | null
  lidarTrees: number
  canopyCrowns: number
}

export type ForestType =
  'temperate_mixed' | 'boreal_conifer' | 'mediterranean' | 'tropical' | 'arid'

export const crown_table: Readonly<Record<ForestType, readonly CrownSurvey[]>> = {
  temperate_mixed: [
    {
      course: 'Parkland course in northern France',
      survey: 'IGN LiDAR HD 21LHDKD (2022-02-27, leaf-off)',
      table: [
        [4, 4.11, 408],
        [8, 5.56, 475],
        [12, 6.58, 981],
        [16, 7.9, 1608],
        [20, 9.51, 2406],
        [24, 12.6, 722],
        [28, 16.07, 146],
      ],
      spacingFactor: 0.667,
      lidarTrees: 6754,
      canopyCrowns: 32577,
    },
    {
      course: 'Woodland course in eastern Massachusetts',
      survey: 'USGS 3DEP MA_CentralEastern_2_2021 (QL1, leaf-off)',
      table: [
        [4, 4.22, 566],
        [8, 5.14, 1185],
        [12, 5.78, 3660],
        [16, 7.05, 5809],
        [20, 8.83, 4277],
        [24, 11.53, 1705],
        [28, 13.72, 609],
        [32, 13.96, 269],
      ],
      spacingFactor: 0.772,
      lidarTrees: 18086,
      canopyCrowns: 85314,
    },
  ],
  boreal_conifer: [
    {
      course: 'Foothill course in King County, Washington',
      survey: 'USGS 3DEP WA_KingCo_1_2021 (QL1, leaf-off, ground-only)',
      table: [
        [4, 3.91, 599],
        [8, 5.01, 719],
        [12, 5.94, 795],
        [16, 7.05, 730],
        [20, 8.35, 387],
        [24, 9.2, 284],
        [28, 11.01, 259],
        [32, 13.16, 235],
        [36, 13.81, 301],
        [40, 15.43, 144],
        [44, 18.86, 41],
      ],
      spacingFactor: 0.745,
      lidarTrees: 4507,
      canopyCrowns: 20606,
    },
    {
      course: 'Mountain course in Jasper, Alberta',
      survey: 'NRCan Jasper_Park_2019_2 (AB, 2019-08-15, QL1)',
      table: [
        [4, 2.82, 1830],
        [8, 3.78, 3891],
        [12, 4.48, 5052],
        [16, 5.2, 9451],
        [20, 6.02, 8465],
        [24, 7.38, 1919],
        [28, 9.71, 483],
        [32, 10.79, 123],
      ],
      spacingFactor: 0,
      lidarTrees: 31220,
      canopyCrowns: 46310,
    },
    {
      course: 'Mountain course in El Paso County, Colorado',
      survey: 'USGS 3DEP CO_Eastern_ElPaso_2018 (QL2, leaf-on, ground-only)',
      table: [
        [4, 4.22, 1596],
        [8, 5.44, 3376],
        [12, 6.84, 2365],
        [16, 8.02, 2067],
        [20, 9.03, 791],
        [24, 10.37, 90],
      ],
      spacingFactor: 0.405,
      lidarTrees: 10288,
      canopyCrowns: 17765,
    },
  ],
  mediterranean: [
    {
      course: 'Coastal course in northern California',
      survey: 'USGS 3DEP CA_FEMA_Z4_B1_2018 (QL2, leaf-off, ground-only)',
      table: [
        [4, 4.55, 2048],
        [8, 6.1, 3547],
        [12, 7.29, 1905],
        [16, 7.9, 973],
        [20, 8.72, 1084],
        [24, 9.67, 828],
        [28, 10.87, 487],
        [32, 11.64, 187],
        [36, 11.81, 74],
        [40, 12.38, 32],
      ],
      spacingFactor: 0,
      lidarTrees: 11177,
      canopyCrowns: 16142,
    },
    {
      course: 'Valley course in Los Angeles County',
      survey: 'USGS 3DEP CA_LosAngeles_1_B23 (QL1, ground-only)',
      table: [
        [4, 4.44, 1022],
        [8, 5.92, 2146],
        [12, 7.2, 1735],
        [16, 8.49, 726],
        [20, 8.49, 293],
        [24, 8.49, 179],
        [28, 8.49, 77],
      ],
      spacingFactor: 0,
      lidarTrees: 6190,
      canopyCrowns: 5528,
    },
  ],
  tropical: [
    {
      course: 'Coastal course in Brevard County, Florida',
      survey: 'USGS 3DEP FL_Peninsular_FDEM_Brevard_2018 (QL1, ground and buildings)',
      table: [
        [4, 4.44, 472],
        [8, 5.05, 1439],
        [12, 7.23, 1029],
        [16, 9.62, 280],
        [20, 12.06, 37],
      ],
      spacingFactor: 0,
      lidarTrees: 3258,
      canopyCrowns: 3129,
    },
    {
      course: 'Course in southeast Florida',
      survey: 'USGS 3DEP FL_Southeast_B2_2018 (QL1, ground-only)',
      table: [
        [4, 4.3, 870],
        [8, 5.14, 2086],
        [12, 6.02, 1672],
        [16, 8.73, 626],
        [20, 8.88, 137],
      ],
      spacingFactor: 0,
      lidarTrees: 5420,
      canopyCrowns: 4138,
    },
  ],
  arid: [
    {
      course: 'Desert course near the Salton Sea',
      survey: 'USGS 3DEP CA_SaltonSea_EarthMRI_3_D21 (QL1, ground-only)',
      table: [
        [4, 4.72, 2453],
        [8, 5.81, 4215],
        [12, 5.81, 2953],
        [16, 5.81, 1746],
        [20, 5.81, 116],
      ],
      spacingFactor: 0,
      lidarTrees: 11488,
      canopyCrowns: 6698,
    },
    {
      course: 'Desert course in central Arizona',
      survey: 'USGS 3DEP AZ_MaricopaPinal_1_2020 (QL1, ground-only, single returns)',
      table: [
        [4, 4.7, 1912],
        [8, 6.53, 2778],
        [12, 7.84, 789],
        [16, 8.18, 144],
      ],
      spacingFactor: 0,
      lidarTrees: 5639,
      canopyCrowns: 3730,
    },
  ],
}
