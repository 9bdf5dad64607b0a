using System;
using Engine;

namespace Norq;

// The bar. Long work is a chain of bands, each with a progress of its own from 0 to 1.
public partial class Framework
{
    public sealed partial class PreludeCanvas
    {
        /// <summary>Seconds in which the bar comes to where it should be.</summary>
        const float SMOOTH_TIMES = 0.5f;

        float _lhs, _rhs;
        /// <summary>From where the bar moves, where to, and for how long already.</summary>
        float _majorSliderValue, _majorValue, _majorTimes;
        int _lastIntValue;

        /// <summary>Begins the next band, which reaches up to a part of the whole bar.</summary>
        /// <param name="clean">Begins the whole bar anew, out of sight until there is progress.</param>
        public void ResetAnchor(float ratio, bool clean)
        {
            _lhs = clean ? 0 : _rhs;
            _rhs = Math.Max(_lhs, Maths.Clamp01(ratio));
            if (clean) ClearProgress();
        }

        /// <param name="value">Within the present band.</param>
        public void UpdateProgress(float value)
        {
            _major.sceneObject.SetActive(true);
            _progress.sceneObject.SetActive(true);
            _majorSliderValue = _major.value;
            _majorTimes = 0;
            _majorValue = _lhs + Maths.Clamp01(value) * (_rhs - _lhs);
        }

        public void ForceUpdateProgress()
        {
            _majorSliderValue = _majorValue;
            _major.value = _majorValue;
        }

        void ClearProgress()
        {
            _minor.sceneObject.SetActive(false);
            _major.sceneObject.SetActive(false);
            _progress.sceneObject.SetActive(false);
            _major.value = _minor.value = 0;
            _progress.text = ""; // the next one is written when the bar has moved
            _majorSliderValue = _majorValue = _majorTimes = 0;
            _lastIntValue = 0;
        }

        void AdvanceProgress()
        {
            _majorTimes += Time.deltaTime;
            float value = Maths.Lerp(_majorSliderValue, _majorValue, Maths.Clamp01(_majorTimes / SMOOTH_TIMES));
            _major.value = value;
            int percentage = (int)MathF.Ceiling(value * 100 - 0.001f); // 0.15 is a little more than that
            if (percentage == _lastIntValue) return;
            _lastIntValue = percentage;
            _progress.text = $"{percentage} %";
        }
    }
}
