/** Crown sizes by tree height, measured from airborne laser surveys of golf courses. */

export interface CrownSurvey {
  /**
   * Descriptive text that poolCrownSurveys does not read. It is not a key either: surveys are told
   * apart only by their place in a list.
   */
  course: string
  /**
   * Names the source and, where given, the conditions of the flight. Pooling ignores it, so
   * leaf-on and leaf-off surveys are averaged alike, weighted by nothing but their trees.
   */
  survey: string
  /**
   * Rows of different surveys are merged only where their heights are equal, which holds because
   * byHeight puts them at 4, 8, 12 and so on. A survey needs two rows or more to be used. For each
   * height some used survey needs a count above zero, or pooling divides by zero. Crowns may stay
   * level, as with 8.49 from 16 to 28 m.
   */
  table: readonly (readonly [heightM: number, crownM: number, count: number])[]
  /**
   * Trees closer than this share of their mean crown stand too close; 0 thins
   * nothing, and a survey without a factor is not used.
   */
  spacingFactor: number | null
  /**
   * The weight of this survey's spacingFactor in the pooled mean; the curve is weighted by the
   * counts in the rows instead. It need not equal their sum: the first survey's rows add up to
   * 6746, against 6754 here.
   */
  lidarTrees: number
  /**
   * Has no part in pooling. It can be larger than lidarTrees (32577 against 6754) or smaller (5528
   * against 6190), so neither number can replace the other.
   */
  canopyCrowns: number
}

/** One row for the trees of each four metres more. */
const byHeight = (crownsM: readonly number[], counts: readonly number[]): CrownSurvey['table'] =>
  crownsM.map((crownM, index) => [4 * (index + 1), crownM, counts[index]!])

/**
 * Keys crown_table and gives the values of regionForestTypes. A type added here does not compile
 * until crown_table has a list for it.
 */
export type ForestType =
  'temperate_mixed' | 'boreal_conifer' | 'mediterranean' | 'tropical' | 'arid'

/**
 * Pooled once, when crown-model loads. The two arrays given to byHeight must be equally long,
 * because a missing count would turn the pooled crown into NaN. In the last three forests every
 * factor is 0, so their pooled factor is 0 too.
 */
export const crown_table: Readonly<Record<ForestType, readonly CrownSurvey[]>> = {
  temperate_mixed: [
    {
      course: 'Parkland course in northern France',
      survey: 'IGN LiDAR HD 21LHDKD (2022-02-27, leaf-off)',
      table: byHeight(
        [4.11, 5.56, 6.58, 7.9, 9.51, 12.6, 16.07],
        [408, 475, 981, 1608, 2406, 722, 146],
      ),
      spacingFactor: 0.667,
      lidarTrees: 6754,
      canopyCrowns: 32577,
    },
    {
      course: 'Woodland course in eastern Massachusetts',
      survey: 'USGS 3DEP MA_CentralEastern_2_2021 (QL1, leaf-off)',
      table: byHeight(
        [4.22, 5.14, 5.78, 7.05, 8.83, 11.53, 13.72, 13.96],
        [566, 1185, 3660, 5809, 4277, 1705, 609, 269],
      ),
      spacingFactor: 0.772,
      lidarTrees: 18086,
      canopyCrowns: 85314,
    },
  ],
  boreal_conifer: [
    {
      course: 'Foothill course in King County, Washington',
      survey: 'USGS 3DEP WA_KingCo_1_2021 (QL1, leaf-off, ground-only)',
      table: byHeight(
        [3.91, 5.01, 5.94, 7.05, 8.35, 9.2, 11.01, 13.16, 13.81, 15.43, 18.86],
        [599, 719, 795, 730, 387, 284, 259, 235, 301, 144, 41],
      ),
      spacingFactor: 0.745,
      lidarTrees: 4507,
      canopyCrowns: 20606,
    },
    {
      course: 'Mountain course in Jasper, Alberta',
      survey: 'NRCan Jasper_Park_2019_2 (AB, 2019-08-15, QL1)',
      table: byHeight(
        [2.82, 3.78, 4.48, 5.2, 6.02, 7.38, 9.71, 10.79],
        [1830, 3891, 5052, 9451, 8465, 1919, 483, 123],
      ),
      spacingFactor: 0,
      lidarTrees: 31220,
      canopyCrowns: 46310,
    },
    {
      course: 'Mountain course in El Paso County, Colorado',
      survey: 'USGS 3DEP CO_Eastern_ElPaso_2018 (QL2, leaf-on, ground-only)',
      table: byHeight([4.22, 5.44, 6.84, 8.02, 9.03, 10.37], [1596, 3376, 2365, 2067, 791, 90]),
      spacingFactor: 0.405,
      lidarTrees: 10288,
      canopyCrowns: 17765,
    },
  ],
  mediterranean: [
    {
      course: 'Coastal course in northern California',
      survey: 'USGS 3DEP CA_FEMA_Z4_B1_2018 (QL2, leaf-off, ground-only)',
      table: byHeight(
        [4.55, 6.1, 7.29, 7.9, 8.72, 9.67, 10.87, 11.64, 11.81, 12.38],
        [2048, 3547, 1905, 973, 1084, 828, 487, 187, 74, 32],
      ),
      spacingFactor: 0,
      lidarTrees: 11177,
      canopyCrowns: 16142,
    },
    {
      course: 'Valley course in Los Angeles County',
      survey: 'USGS 3DEP CA_LosAngeles_1_B23 (QL1, ground-only)',
      table: byHeight(
        [4.44, 5.92, 7.2, 8.49, 8.49, 8.49, 8.49],
        [1022, 2146, 1735, 726, 293, 179, 77],
      ),
      spacingFactor: 0,
      lidarTrees: 6190,
      canopyCrowns: 5528,
    },
  ],
  tropical: [
    {
      course: 'Coastal course in Brevard County, Florida',
      survey: 'USGS 3DEP FL_Peninsular_FDEM_Brevard_2018 (QL1, ground and buildings)',
      table: byHeight([4.44, 5.05, 7.23, 9.62, 12.06], [472, 1439, 1029, 280, 37]),
      spacingFactor: 0,
      lidarTrees: 3258,
      canopyCrowns: 3129,
    },
    {
      course: 'Course in southeast Florida',
      survey: 'USGS 3DEP FL_Southeast_B2_2018 (QL1, ground-only)',
      table: byHeight([4.3, 5.14, 6.02, 8.73, 8.88], [870, 2086, 1672, 626, 137]),
      spacingFactor: 0,
      lidarTrees: 5420,
      canopyCrowns: 4138,
    },
  ],
  arid: [
    {
      course: 'Desert course near the Salton Sea',
      survey: 'USGS 3DEP CA_SaltonSea_EarthMRI_3_D21 (QL1, ground-only)',
      table: byHeight([4.72, 5.81, 5.81, 5.81, 5.81], [2453, 4215, 2953, 1746, 116]),
      spacingFactor: 0,
      lidarTrees: 11488,
      canopyCrowns: 6698,
    },
    {
      course: 'Desert course in central Arizona',
      survey: 'USGS 3DEP AZ_MaricopaPinal_1_2020 (QL1, ground-only, single returns)',
      table: byHeight([4.7, 6.53, 7.84, 8.18], [1912, 2778, 789, 144]),
      spacingFactor: 0,
      lidarTrees: 5639,
      canopyCrowns: 3730,
    },
  ],
}
