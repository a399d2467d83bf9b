#include <contrib/ogre/material/ShaderVariables.h>

namespace Vorl
{

ConfigVariable<float> g_fogMaxDistance( "r_fog_max_distance", 4, 45.0f );
ConfigVariable<float> g_fsrBloomScale( "r_fsr_bloom_scale", 4, 0.0f );
ConfigVariable<float> g_fsrMipBias( "r_fsr_mip_bias", 4, 0.0f );
ConfigVariable<float> g_fsrRcasSharpness( "r_fsr_rcas_sharpness", 4, 0.6f );
ConfigVariable<float> g_taaMaxFrameTime( "r_taa_max_frame_time", 4, 16.66f );
ConfigVariable<float> g_taaMaxFrameTimeHistory( "r_taa_max_frame_time_history", 4, 4.0f );
ConfigVariable<float> g_taaMinFrameTime( "r_taa_min_frame_time", 4, 4.16f );
ConfigVariable<float> g_taaMinFrameTimeHistory( "r_taa_min_frame_time_history", 4, 16.0f );
ConfigVariable<float> g_vrsVarianceCutoff( "r_vrs_variance_cutoff", 4, 0.0f );

} // namespace Vorl
